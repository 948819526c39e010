type Channels = number[];

const hex = (number: number, digits: number) => number.toString(16).padStart(digits, '0');

/** Red, green and blue of "#rrggbb" or "rrggbb". */
export function hexToRGB(text: string): Channels {
  const digits = without_hash(text);
  return [0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16));
}

export const HexToNumber = (text: string): number => Number.parseInt(without_hash(text), 16);

function without_hash(text: string): string {
  return text.startsWith('#') ? text.slice(1, 7) : text;
}

export const NumberToHex = (number: number): string => `#${hex(number, 6)}`;

export function RGBToHex([red = 0, green = 0, blue = 0]: Channels): string {
  return NumberToHex(red * 0x10000 + green * 0x100 + blue);
}

/** The opacity is a percentage. */
export function hex_to_rgb(text: string, opacity: number): string {
  return `rgba(${hexToRGB(text.replace('#', '')).join(',')},${opacity / 100})`;
}

export const is_hex = (text: string): boolean => /^#[\da-f]{6}$/i.test(text);

interface RGBA {
  channels: Channels;
  alpha: number;
}

function read_rgba(text: string): RGBA | null {
  const start = text.lastIndexOf('rgba(');
  if (start < 0) return null;
  const parts = text.slice(start + 'rgba('.length, -1).split(',');
  return {
    channels: parts.slice(0, 3).map((part) => Number.parseInt(part, 10)),
    alpha: Number.parseFloat(parts[3] ?? ''),
  };
}

/** A text in another form passes unchanged, with full opacity. */
export function rgb_to_hex(text: string): { code: string; opacity: number } {
  const colour = read_rgba(text);
  return colour
    ? { code: RGBToHex(colour.channels), opacity: colour.alpha }
    : { code: text, opacity: 1 };
}

/** Drops the opacity of an rgba text; a text in another form passes unchanged. */
export function RGBA_to_RGB(text: unknown): string {
  if (typeof text !== 'string') return '';
  const inside = text.split('rgba(')[1];
  return inside === undefined ? text : `rgb(${inside.split(',').slice(0, -1).join(',')})`;
}

/** "#aarrggbb", the form of an old browser filter; a text in another form passes unchanged. */
export function RGBA_to_ARGB(text: unknown): string {
  if (typeof text !== 'string') return '';
  const colour = read_rgba(text);
  if (!colour) return text;
  const parts = [Math.floor(colour.alpha * 255), ...colour.channels];
  return `#${parts.map((part) => hex(part, 2)).join('')}`;
}

/** The numbers of an rgba text, as texts, the opacity last. */
export const rgba_to_array = (text: string): string[] | null => text.match(/[\d.?]+/g);

export const rgb_color_to_rgb_string = (channels: Channels): string =>
  `rgb(${channels.join(', ')})`;

/** The less weight, the more white. */
export function lighten_rgb_color(channels: Channels, weight: number): Channels {
  return channels.map((channel) => Math.round(channel * weight + 255 * (1 - weight)));
}

/** White for a text that is no colour. */
export function lighten_color(text: string | null | undefined, weight: number): string {
  const channels = lighten_rgb_color(hexToRGB(text ?? ''), weight);
  return channels.some(Number.isNaN) ? '#FFFFFF' : RGBToHex(channels);
}

export const decimal_to_percent = (number: number): string => `${Math.round(number * 100)}%`;
export const percent_to_decimal = (text: string): number => Number.parseFloat(text) / 100;

export interface Gradient {
  style?: string;
  from?: string;
  mid?: string;
  to?: string;
  /** Where the colour `from` stands: "top", "bottom", "left", "right"; "custom" uses the angle. */
  direction?: string;
  /** Degrees. */
  angle?: number;
  shape?: string;
  pos?: string;
  /** Percentages. */
  xpos?: number;
  ypos?: number;
}

/** Old browsers want the side as a keyword, new ones as an angle. */
const sides: ReadonlyMap<string, { keyword: string; angle: string; swapped?: true }> = new Map([
  ['top', { keyword: 'top', angle: '180deg' }],
  ['bottom', { keyword: 'top', angle: '180deg', swapped: true }],
  ['left', { keyword: 'left', angle: '90deg' }],
  ['right', { keyword: 'left', angle: '90deg', swapped: true }],
]);

export function generate_css_gradient_color(gradient: Gradient, keep_keywords = false): string {
  const { from, mid, to } = gradient;
  const stops = (colours: Array<string | undefined>) => colours.filter(Boolean).join(', ');
  if ((gradient.style ?? 'linear') !== 'linear') {
    gradient.shape ??= 'ellipse';
    gradient.pos ??= 'farthest-corner';
    gradient.xpos ??= 10;
    gradient.ypos ??= 10;
    const { shape, pos, xpos, ypos } = gradient;
    return `radial-gradient(${shape} ${pos} at ${xpos}% ${ypos}%, ${stops([from, mid, to])})`;
  }
  const direction = gradient.direction ?? 'top';
  if (direction === 'custom') {
    return `linear-gradient(${gradient.angle ?? 45}deg, ${stops([from, mid, to])})`;
  }
  const side = sides.get(direction);
  const towards = side ? (keep_keywords ? side.keyword : side.angle) : direction;
  return `linear-gradient(${towards}, ${stops(side?.swapped ? [to, mid, from] : [from, mid, to])})`;
}
