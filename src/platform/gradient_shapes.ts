/** Pairs of an x and a y. */
type Point = readonly [x: number, y: number];

/**
 * Where a linear gradient starts and ends, as fractions of its box. At an angle of 0 it runs upwards;
 * angles, in radians, grow clockwise. The corners get the first and the last colour.
 */
export function linear_gradient(
  angle: number,
  width: number,
  height: number,
): { start: Point; end: Point } {
  const across = Math.sin(angle);
  const up = Math.cos(angle);
  const length = Math.abs(up * height) + Math.abs(across * width);
  const x = width / 2 - (across * length) / 2;
  const y = height / 2 + (up * length) / 2;
  return {
    start: [share(x, width), share(y, height)],
    end: [share(width - x, width), share(height - y, height)],
  };
}

const share = (part: number, whole: number): number => (whole ? part / whole : 0);

export interface RadialShape {
  /** Of the centre, in percent of the box. */
  cx: number;
  cy: number;
  size: string;
  shape: string;
}

/** To the sides nearest to the centre and to the farthest ones. */
interface Distances {
  near: Point;
  far: Point;
}

const radii = new Map<
  string,
  [circle: (to: Distances) => number, ellipse: (to: Distances) => number]
>([
  ['closest-side', [({ near }) => Math.min(...near), ({ near }) => Math.min(...near)]],
  [
    'closest-corner',
    [({ near }) => Math.hypot(...near), ({ near }) => Math.SQRT2 * Math.min(...near)],
  ],
  ['farthest-side', [({ far }) => Math.max(...far), ({ far }) => Math.min(...far)]],
  [
    'farthest-corner',
    [({ far }) => Math.hypot(...far), ({ far }) => Math.SQRT2 * Math.min(...far)],
  ],
]);

/** In points. An ellipse is a circle that is stretched, and its centre with it. */
export function radial_gradient(
  { cx, cy, size, shape }: RadialShape,
  width: number,
  height: number,
): { x: number; y: number; radius?: number; transform?: string } {
  const x = (cx * width) / 100;
  const y = (cy * height) / 100;
  const to = {
    near: [Math.min(x, width - x), Math.min(y, height - y)],
    far: [Math.max(x, width - x), Math.max(y, height - y)],
  } as const;
  const is_ellipse = shape === 'ellipse';
  const radius = radii.get(size)?.[is_ellipse ? 1 : 0](to);
  const [across, down] = size.startsWith('closest') ? to.near : to.far;
  const ratio = across / down;
  if (!is_ellipse || radius === undefined || !(ratio > 0 && ratio < Number.POSITIVE_INFINITY)) {
    return { x, y, radius };
  }
  return ratio >= 1
    ? { x: x / ratio, y, radius, transform: `scale(${ratio}, 1)` }
    : { x, y: y * ratio, radius, transform: `scale(1, ${1 / ratio})` };
}
