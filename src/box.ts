/*
 * Reads an element's style in whole pixels and derives edges and spans from four values: left,
 * top, width and height. Inner dimensions lie within the borders, and offsets start from the
 * element's place in the document. Two tables tie each dimension's name to its function and to an
 * axis, an edge and a rank, so code written for one axis can be turned to the other.
 */
import { UnexpectedError } from '@/u/shared/errors';

/** Measures and places elements of a web page, given in the page's own wrapper. */
interface PageElement {
  css(property: string): string;
  css(property: string, value: string): unknown;
  offset(): { left: number; top: number } | undefined;
}

/**
 * Only these can be written; the other dimensions are worked out from them.
 */
type Placed = 'left' | 'top' | 'width' | 'height';

/**
 * Parsing stops at the unit, so `9.6px` gives 10. Texts without a number, such as `auto` or an
 * empty one, give NaN, which becomes 0.
 */
const pixels = (element: PageElement, property: string): number =>
  Math.round(Number.parseFloat(element.css(property))) || 0;

/**
 * One function both reads and writes. The test is for undefined, so a value of 0 is written as
 * `0px`. The cast gives callers the two forms apart, since reading returns a number and writing
 * returns nothing.
 */
const placed = (property: Placed) =>
  ((element: PageElement, value?: number) => {
    if (value === undefined) return pixels(element, property);
    element.css(property, `${value}px`);
  }) as { (element: PageElement): number; (element: PageElement, value: number): void };

export const left = placed('left');
export const top = placed('top');
export const width = placed('width');
export const height = placed('height');

const border = (element: PageElement, side: string) => pixels(element, `border-${side}-width`);
const padding = (element: PageElement, side: string) => pixels(element, `padding-${side}`);

export const right = (element: PageElement) => left(element) + width(element);
export const bottom = (element: PageElement) => top(element) + height(element);
export const inner_left = (element: PageElement) => left(element) + border(element, 'left');
export const inner_top = (element: PageElement) => top(element) + border(element, 'top');
export const inner_right = (element: PageElement) => right(element) - border(element, 'right');
export const inner_bottom = (element: PageElement) => bottom(element) - border(element, 'bottom');
/**
 * The width is taken to include the borders: with left 10, width 100 and borders of 2 and 4, the
 * inside runs from 12 to 106 and measures 94.
 */
export const inner_width = (element: PageElement) => inner_right(element) - inner_left(element);
export const inner_height = (element: PageElement) => inner_bottom(element) - inner_top(element);

/** Where the element is in the document. */
export const offset_left = (element: PageElement) => element.offset()?.left ?? 0;
export const offset_top = (element: PageElement) => element.offset()?.top ?? 0;
export const offset_right = (element: PageElement) => offset_left(element) + width(element);
export const offset_bottom = (element: PageElement) => offset_top(element) + height(element);

/**
 * Adds border and padding of both sides, and leaves the content out.
 */
const frame = (element: PageElement, sides: [string, string]): number =>
  sides.reduce((sum, side) => sum + border(element, side) + padding(element, side), 0);

/** What borders and paddings take, whatever the content. */
export const min_width = (element: PageElement) => frame(element, ['left', 'right']);
export const min_height = (element: PageElement) => frame(element, ['top', 'bottom']);

/**
 * The keys give the type `Dimension`, so a name added here must also get its properties in
 * `dimensions`, or the code does not compile.
 */
const getters = {
  width,
  left,
  right,
  inner_left,
  inner_right,
  inner_width,
  height,
  top,
  bottom,
  inner_top,
  inner_bottom,
  inner_height,
};
export type Dimension = keyof typeof getters;

export interface DimensionProps {
  axis: 'x' | 'y';
  edge: 'outer' | 'inner';
  rank: 'near' | 'far' | 'span';
}

/**
 * No two entries may share all three properties, because the name is looked up by them; a later
 * twin would replace the earlier one in `names`.
 */
const dimensions: Record<Dimension, DimensionProps> = {
  width: { axis: 'x', edge: 'outer', rank: 'span' },
  left: { axis: 'x', edge: 'outer', rank: 'near' },
  right: { axis: 'x', edge: 'outer', rank: 'far' },
  inner_left: { axis: 'x', edge: 'inner', rank: 'near' },
  inner_right: { axis: 'x', edge: 'inner', rank: 'far' },
  inner_width: { axis: 'x', edge: 'inner', rank: 'span' },
  height: { axis: 'y', edge: 'outer', rank: 'span' },
  top: { axis: 'y', edge: 'outer', rank: 'near' },
  bottom: { axis: 'y', edge: 'outer', rank: 'far' },
  inner_top: { axis: 'y', edge: 'inner', rank: 'near' },
  inner_bottom: { axis: 'y', edge: 'inner', rank: 'far' },
  inner_height: { axis: 'y', edge: 'inner', rank: 'span' },
};

type DimensionRequest = Partial<DimensionProps> & { type?: string };

/**
 * A property left out joins as nothing, so `left` gives `xouternear`. A `type` that is set changes
 * the key and so matches no dimension.
 */
const key = ({ axis, type, edge, rank }: DimensionRequest) => [axis, type, edge, rank].join('');

const names = new Map(
  Object.entries(dimensions).map(([name, props]) => [key(props), name as Dimension]),
);

export const dim_props = (name: Dimension): DimensionProps => dimensions[name];

/**
 * The request must be complete: an axis alone finds nothing and throws. `transform_dim` fills in
 * the rest from a dimension that is known.
 */
export function get_dim(request: DimensionRequest): Dimension {
  const name = names.get(key(request));
  if (!name) throw new UnexpectedError(`unrecognized: ${key(request)}`);
  return name;
}

/** The dimension that differs in these properties: `left` on the axis y is `top`. */
export const transform_dim = (name: Dimension, changes: DimensionRequest): Dimension =>
  get_dim({ ...dimensions[name], ...changes });

export const get = (element: PageElement, name: Dimension): number => getters[name](element);

/**
 * This works through the getters because the four names of `Placed` lead to functions that also
 * write.
 */
export const set = (element: PageElement, name: Placed, value: number): void =>
  getters[name](element, value);
