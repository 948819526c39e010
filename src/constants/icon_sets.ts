export type IconState = 'inactive' | 'active' | 'checked' | 'unchecked';
type DefaultIcon = string | [variant: string, icon: string];

interface IconSet {
  name: string;
  /** The first is taken where none is named. */
  variants?: [string, ...string[]];
  /** Where the app's server has the set's sprites, without variant and ending. */
  url: string;
  defaults: Record<IconState, DefaultIcon>;
}

export interface Icon {
  set: string;
  variant?: string;
  icon: string;
}

export const ICON_SETS: Record<string, IconSet> = {
  fa: {
    name: 'Font Awesome v4',
    url: '/static/icon_libraries/fontawesome-4.7.0',
    defaults: {
      inactive: 'fa-star-o',
      active: 'fa-star',
      checked: 'fa-check-square',
      unchecked: 'fa-square-o',
    },
  },
  material: {
    name: 'Material',
    variants: ['outlined', 'filled', 'rounded', 'two-tone', 'sharp'],
    url: '/static/icon_libraries/material-icons-4.0.0',
    defaults: {
      inactive: 'star_border',
      active: 'star',
      checked: ['filled', 'check_box'],
      unchecked: 'square',
    },
  },
  phosphor: {
    name: 'Phosphor',
    variants: ['regular', 'fill', 'thin', 'light', 'bold', 'duotone'],
    url: '/static/icon_libraries/phosphor-2.1.0',
    defaults: {
      inactive: 'star',
      active: ['fill', 'star'],
      checked: ['fill', 'check-square'],
      unchecked: 'square',
    },
  },
  bootstrap: {
    name: 'Bootstrap Icons',
    url: '/static/icon_libraries/bootstrap-icons-1.11.3',
    defaults: {
      inactive: 'star',
      active: 'star-fill',
      checked: 'check-square-fill',
      unchecked: 'square',
    },
  },
  ionic: {
    name: 'Ionic',
    variants: ['outline', 'filled', 'sharp'],
    url: '/static/icon_libraries/ionicons-7.1.0',
    defaults: {
      inactive: 'star',
      active: ['filled', 'star'],
      checked: ['filled', 'checkbox'],
      unchecked: 'square',
    },
  },
  'fontawesome-6': {
    name: 'Font Awesome v6',
    variants: ['regular', 'solid', 'brands'],
    url: '/static/icon_libraries/fontawesome-6.5.2',
    defaults: {
      inactive: 'star',
      active: ['solid', 'star'],
      checked: ['solid', 'square-check'],
      unchecked: 'square',
    },
  },
  feather: {
    name: 'Feather',
    url: '/static/icon_libraries/feather-4.29.0',
    defaults: { inactive: 'star', active: 'star', checked: 'check-square', unchecked: 'square' },
  },
};

const find_set = (set: string): IconSet | undefined =>
  Object.hasOwn(ICON_SETS, set) ? ICON_SETS[set] : undefined;

const known_variant = ({ variants }: IconSet, variant?: string): string | undefined =>
  variants && (variants.find((known) => known === variant) ?? variants[0]);

/** Reads "material filled star". */
export function parse_icon(text: string | null | undefined): Icon | undefined {
  if (!text) return undefined;
  const [set = '', second = '', third] = text.split(' ');
  const icon_set = find_set(set);
  if (!icon_set) return undefined;
  if (!icon_set.variants || third === undefined) return { set, icon: second };
  return { set, variant: known_variant(icon_set, second), icon: third };
}

/** The set has to be a known one. */
export function to_icon_string({ set, variant, icon }: Icon): string {
  const first_variant = ICON_SETS[set]?.variants?.[0];
  return first_variant ? `${set} ${variant ?? first_variant} ${icon}` : `${set} ${icon}`;
}

/** No icon where the set is unknown. */
export function getDefaultIcon(set: string, state: IconState = 'inactive'): Partial<Icon> {
  const icon = find_set(set)?.defaults[state];
  if (!icon) return { set };
  return typeof icon === 'string' ? { set, icon } : { set, variant: icon[0], icon: icon[1] };
}

export const getIconSetName = (set: string): string | undefined => find_set(set)?.name;

/** Where the app's server has the sprite with the icons of a known set. */
export function get_icon_set_url(set: string, variant?: string): string {
  const icon_set = ICON_SETS[set] as IconSet;
  const known = known_variant(icon_set, variant);
  return `${icon_set.url}${known ? `-${known}` : ''}.svg`;
}

export const get_svg_symbol_url = ({ set, variant, icon }: Icon): string =>
  `${get_icon_set_url(set, variant)}#${icon}`;

const symbol = /<symbol(?=\s)[^>]*?\sid="([^"]*)"[^>]*>/g;

/** Where the symbol of each icon begins in a sprite. A file may hold thousands: go through it once. */
export function icon_places(sprite: string): Map<string, number> {
  const places = new Map<string, number>();
  for (const { 1: id = '', index } of sprite.matchAll(symbol)) {
    if (!places.has(id)) places.set(id, index);
  }
  return places;
}

/** The names of the icons in a sprite. */
export const extractIcons = (sprite: string): string[] =>
  [...sprite.matchAll(symbol)].map(([, id]) => id as string);

/** The whole symbol of an icon. */
export function findIcon(
  sprite: string,
  icon: string,
  places = icon_places(sprite),
): string | undefined {
  const start = places.get(icon);
  const end = '</symbol>';
  const closing = start === undefined ? -1 : sprite.indexOf(end, start);
  return closing < 0 ? undefined : sprite.slice(start, closing + end.length);
}
