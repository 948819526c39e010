import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { edit_eval } from '@/lang/evaluation/element_edit_eval';

/*
 * When a container leaves the fixed layout, its children keep their places: these work out by which
 * properties of the new layout. Lengths are pixels.
 */

type Side = 'left' | 'top' | 'right' | 'bottom';

interface PlacedBox {
  left: number;
  top: number;
  width: number;
  height: number;
  margins: Record<Side, number>;
  container_width: number;
  container_height: number;
}

/** The nearer edge, if one is at least twice as near as the other. Distances may be negative. */
function letter(start: number, end: number): 'a' | 'b' | 'c' {
  if (start < end / 2) return 'a';
  return end < start / 2 ? 'c' : 'b';
}

/** Where an element stands in its container: first across, then down. */
export function calculate_nonant(box: PlacedBox): string {
  const { left, top, width, height, margins, container_width, container_height } = box;
  const across = letter(left - margins.left, container_width - left - width - margins.right);
  const down = letter(top - margins.top, container_height - top - height - margins.bottom);
  return across + down;
}

/** jQuery's, of nodes in the editor's canvas. */
interface MeasuredNode {
  offset(): { left: number; top: number } | undefined;
  outerWidth(): number | undefined;
  outerHeight(): number | undefined;
  innerWidth(): number | undefined;
  innerHeight(): number | undefined;
}

interface ContainerView {
  instances: Record<string, ElementInstance>;
  to_canvas(instance: ElementInstance): MeasuredNode;
  container_canvas: MeasuredNode;
  /** From where in the document the places of the children are counted. */
  container_corner: { left: number; top: number };
}

function measure(view: ContainerView, instance: ElementInstance) {
  const canvas = view.to_canvas(instance);
  const { left = 0, top = 0 } = canvas.offset() ?? {};
  return {
    left: left - view.container_corner.left,
    top: top - view.container_corner.top,
    width: canvas.outerWidth() ?? 0,
    height: canvas.outerHeight() ?? 0,
  };
}

export function calculate_instance_nonant(view: ContainerView, instance: ElementInstance): string {
  const margin = (side: Side): number => edit_eval(`margin_${side}`, instance) ?? 0;
  return calculate_nonant({
    ...measure(view, instance),
    margins: {
      left: margin('left'),
      top: margin('top'),
      right: margin('right'),
      bottom: margin('bottom'),
    },
    container_width: view.container_canvas.innerWidth() ?? 0,
    container_height: view.container_canvas.innerHeight() ?? 0,
  });
}

/** For each child that the container lays out, by the child's id. */
function for_children<T>(view: ContainerView, work_out: (child: ElementInstance) => T) {
  const children = Object.entries(view.instances).filter(([, { element }]) =>
    element.added_to_container(),
  );
  return Object.fromEntries(children.map(([id, child]) => [id, work_out(child)]));
}

export const calculate_nonants = (view: ContainerView) =>
  for_children(view, (child) => ({ nonant_alignment: calculate_instance_nonant(view, child) }));

export const calculate_fixed_positions = (view: ContainerView) =>
  for_children(view, (child) => {
    const { top, left, width, height } = measure(view, child);
    return { top, left, width: Math.trunc(width), height: Math.trunc(height) };
  });

interface FlexInput {
  container_width: number;
  container_height: number;
  /** Left, top, width and height of each child within the container, by id. */
  element_data: Record<string, { il: number; it: number; iw: number; ih: number }>;
  layout_type: string;
  only_order?: boolean;
}

type Margin = `margin_${Side}`;
type FlexPlace = { order: number } & { [name in Margin]?: number };

/** Which way the children follow each other, and which way the lines do. */
const axes = {
  row: { main: ['il', 'iw'], cross: ['it', 'ih'] },
  column: { main: ['it', 'ih'], cross: ['il', 'iw'] },
} as const;
const across: [Margin, Margin] = ['margin_left', 'margin_right'];
const down: [Margin, Margin] = ['margin_top', 'margin_bottom'];

/** With these margins and this order every child lands where it stood. */
export function calculate_flexbox(input: FlexInput): Record<string, FlexPlace> {
  const { layout_type, container_width, container_height, only_order } = input;
  if (layout_type !== 'row' && layout_type !== 'column') return {};
  const in_row = layout_type === 'row';
  const { main, cross } = axes[layout_type];
  const [main_size, cross_size] = in_row
    ? [container_width, container_height]
    : [container_height, container_width];
  const [[main_start, main_end], [cross_start, cross_end]] = in_row
    ? [across, down]
    : [down, across];

  const children = Object.entries(input.element_data).map(([id, box]) => ({
    id,
    main: { start: box[main[0]], end: box[main[0]] + box[main[1]] },
    cross: { start: box[cross[0]], end: box[cross[0]] + box[cross[1]] },
  }));
  children.sort((a, b) => a.cross.start - b.cross.start);

  const lines: { end: number; children: typeof children }[] = [];
  for (const child of children) {
    const line = lines.at(-1);
    if (!line || (in_row && child.cross.start > line.end)) {
      lines.push({ end: child.cross.end, children: [child] });
    } else {
      line.children.push(child);
      line.end = Math.max(line.end, child.cross.end);
    }
  }

  const places: Record<string, FlexPlace> = {};
  let order = 1;
  let line_start = 0;
  for (const line of lines) {
    let previous_end = 0;
    line.children.sort((a, b) => a.main.start - b.main.start);
    for (const child of line.children) {
      const ends_line = child === line.children.at(-1);
      places[child.id] = only_order
        ? { order }
        : {
            [cross_start]: child.cross.start - line_start,
            [main_start]: child.main.start - previous_end,
            [main_end]: ends_line ? main_size - child.main.end : 0,
            [cross_end]: line === lines.at(-1) ? cross_size - child.cross.end : 0,
            order,
          };
      order++;
      previous_end = child.main.end;
    }
    line_start = line.end;
  }
  return places;
}

interface Size {
  width: number;
  height: number;
}

/** Of an element whose container leaves the fixed layout. */
export const get_default_sizing = ({
  single_width = true,
  width,
  height,
  can_fit_height,
}: Size & { single_width?: boolean; can_fit_height: boolean }) => ({
  single_width,
  min_width_css: `${width}px`,
  horiz_alignment: 'flex-start',
  min_height_css: `${height}px`,
  fit_height: can_fit_height,
  single_height: !can_fit_height,
});

export const get_default_root_sizing = ({ width, height }: Size) => ({
  default_width: width,
  min_width_px: 0,
  min_height_px: height,
});

export function on_container_layout_change_from_fixed(element: GenericElement): void {
  const size = { width: element.get_width(), height: element.get_height() };
  const sizing = element.is_root()
    ? get_default_root_sizing(size)
    : get_default_sizing({ ...size, can_fit_height: element.can_fit_height() });
  for (const [name, value] of Object.entries(sizing)) element.set_property(name, value);
}
