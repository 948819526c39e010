/** What a web page's layout reads of a child: its sizes as CSS lengths, its margins in pixels. */
export interface ChildLayoutRecord {
  min_width?: string;
  max_width?: string | null;
  min_height?: string;
  max_height?: string | null;
  fit_width?: boolean;
  fit_height?: boolean;
  has_fixed_aspect_ratio?: boolean;
  /** A group, which is as high as what stands in it, as far as it may. */
  is_group?: boolean;
  /** What has no room in it is scrolled to. */
  scrolls?: boolean;
  margin_left?: number | null;
  margin_right?: number | null;
  margin_top?: number | null;
  margin_bottom?: number | null;
  /** Properties of the child under the names that its container's layout gives them. */
  align_self?: string | null;
  order?: number | null;
  nonant_alignment?: string | null;
  top?: number | null;
  left?: number | null;
}

export interface ContainerLayoutRecord {
  container_alignment?: string | null;
  use_gap?: boolean | null;
  row_gap?: number | null;
  column_gap?: number | null;
}

/** By CSS property. An empty text takes back what an earlier layout gave. */
export type Css = Record<string, string | number | undefined>;

export type ChildCss = (child: ChildLayoutRecord) => Css;

export const margin_properties = [
  'margin_left',
  'margin_right',
  'margin_top',
  'margin_bottom',
] as const;

const reset = [
  ...['margin', 'align-self', 'justify-self', 'min-width', 'max-width', 'width'],
  ...['min-height', 'max-height', 'flex-grow', 'top', 'left', 'right', 'bottom', 'position'],
];
/** What a container takes from a child's node before it lays the child out. */
export const element_reset: Css = Object.fromEntries(reset.map((name) => [name, '']));

export const container_properties = (container: ContainerLayoutRecord): Css => ({
  'justify-content': container.container_alignment ?? '',
  'row-gap': container.use_gap ? (container.row_gap ?? '') : '',
  'column-gap': container.use_gap ? (container.column_gap ?? '') : '',
});

const pixels = (margin: number | null | undefined) => (margin == null ? '' : `${margin}px`);
const all_but = (first = 0 as number | null, second = 0 as number | null) =>
  `calc(100% - ${(first ?? 0) + (second ?? 0)}px)`;
const is_one_width = ({ min_width, max_width }: ChildLayoutRecord) => min_width === max_width;
const is_one_height = ({ min_height, max_height }: ChildLayoutRecord) => min_height === max_height;
const follows_content = ({ fit_height, has_fixed_aspect_ratio }: ChildLayoutRecord) =>
  !!(fit_height || has_fixed_aspect_ratio);

/** One that scrolls and could grow forever would never scroll. */
const grows = (child: ChildLayoutRecord) =>
  !!child.is_group &&
  !follows_content(child) &&
  !is_one_height(child) &&
  !(child.scrolls && !child.max_height);

const limits = (child: ChildLayoutRecord): Css => ({
  'min-width': child.min_width,
  'max-width': child.max_width ?? '',
  'min-height': child.has_fixed_aspect_ratio ? '' : child.min_height,
  'max-height': child.has_fixed_aspect_ratio ? '' : (child.max_height ?? ''),
});

const margins = (child: ChildLayoutRecord): Css => ({
  'margin-left': pixels(child.margin_left),
  'margin-top': pixels(child.margin_top),
  'margin-right': pixels(child.margin_right),
  'margin-bottom': pixels(child.margin_bottom),
});

const flex = (child: ChildLayoutRecord): Css => ({
  'align-self': child.align_self ?? '',
  order: child.order ?? '',
  ...limits(child),
  ...margins(child),
});

const in_row: ChildCss = (child) => ({
  ...flex(child),
  width: child.fit_width ? 'max-content' : child.min_width,
  'flex-grow': child.fit_width ? 0 : 1,
  height: height_in_row(child),
});

function height_in_row(child: ChildLayoutRecord) {
  if (follows_content(child)) return 'max-content';
  if (is_one_height(child)) return child.min_height;
  return child.align_self === 'stretch' ? 'auto' : child.min_height;
}

const in_column: ChildCss = (child) => ({
  ...flex(child),
  width: width_in_column(child),
  'flex-grow': follows_content(child) ? 0 : 1,
  ...((follows_content(child) || (grows(child) && !child.scrolls)) && { 'flex-shrink': 0 }),
  height: height_in_column(child),
});

function height_in_column(child: ChildLayoutRecord) {
  if (follows_content(child)) return 'max-content';
  return grows(child) ? 'auto' : child.min_height;
}

function width_in_column(child: ChildLayoutRecord) {
  if (is_one_width(child)) return child.min_width;
  if (child.align_self === 'stretch' || child.fit_width) return 'auto';
  return all_but(child.margin_left, child.margin_right);
}

export const flex_element_properties = (direction: 'row' | 'column'): ChildCss =>
  direction === 'row' ? in_row : in_column;

const places = new Map([
  ['a', 'start'],
  ['b', 'center'],
  ['c', 'end'],
]);

/** The first letter of the alignment is the place across, the second the place down. */
export const relative_element_properties: ChildCss = (child) => {
  const [across = '', down = ''] = child.nonant_alignment ?? '';
  return {
    'align-self': places.get(down) ?? '',
    'justify-self': places.get(across) ?? '',
    ...limits(child),
    ...margins(child),
    width: width_beside_others(child),
    height: height_beside_others(child),
  };
};

function width_beside_others(child: ChildLayoutRecord) {
  if (is_one_width(child)) return child.min_width;
  return child.fit_width ? 'max-content' : all_but(child.margin_left, child.margin_right);
}

function height_beside_others(child: ChildLayoutRecord) {
  if (follows_content(child)) return 'max-content';
  if (is_one_height(child)) return child.min_height;
  return all_but(child.margin_top, child.margin_bottom);
}

export const fixed_element_properties: ChildCss = (child) => ({
  top: `${child.top ?? 0}px`,
  left: `${child.left ?? 0}px`,
  width: child.min_width,
  height: child.min_height,
});
