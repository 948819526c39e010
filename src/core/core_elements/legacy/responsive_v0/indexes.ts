import type { AuthorValue } from '@/lang/contracts/values';
import type { Placed } from './placing';
import type { Pushed } from './pushing';

/*
 * Where the older layouts put what an element holds, as the editor worked it out. All lengths are
 * pixels.
 */

interface Drawn extends Placed, Pushed {
  /** The size and the place that the author drew. */
  iw: number;
  ih: number;
  il: number;
  it: number;
  iz?: number;

  // What the container works out.
  height?: number;
  /** How much higher it is than it was drawn. */
  height_delta?: number;
}

/** Its place is within its box. */
export interface FlowElement extends Drawn {
  box?: string;
  /** Its least width, and its greatest. */
  mw: number;
  maxw?: number;
  /** It is hidden in a container up to that wide, or wider than that. */
  rs?: '<=' | '>' | string;
  rsw?: number;
  /** The line that begins with it goes on where the last one ended. */
  wtp?: unknown;

  // What the container works out.
  is_attached?: boolean;
  left?: number;
}

/** Elements that stand together, whatever the width. */
export interface Box {
  box_id: string;
  line_idx: number;
  first?: string;
  contains: string[];
  bottoms?: string[];
  iw: number;
  ih: number;
  /** What its drawn height leaves out. */
  line_gap?: number;
  align?: 'left' | 'right' | string;
  left_margin: number;
  right_margin: number;
  /** The elements that make the margins so wide. */
  leftmost?: string;
  rightmost?: string;
  /** Alone on its line, in a container up to that wide, it has no margins. */
  collapse_margin?: number;
  max_width?: number;
  /** What the container works out. */
  height?: number;
}

interface DesignLine {
  boxes: Record<number, string>;
  boxes_length: number;
  top_margin: number;
  topmost?: string;
  bottom?: number;
}

export interface FlowIndex {
  elements: Record<string, FlowElement>;
  boxes: Record<string, Box>;
  lines: Record<number, DesignLine>;
  lines_length: number;
}

/** A copy, to which a container adds what it works out. */
export const copy_flow_index = (stored?: Partial<FlowIndex> | null): FlowIndex => ({
  elements: {},
  boxes: {},
  lines: {},
  lines_length: 0,
  ...structuredClone(stored),
});

/** The boxes of a line, from left to right. */
export function boxes_of({ boxes, lines }: FlowIndex, line: number): Box[] {
  const { boxes: ids = {}, boxes_length = 0 } = lines[line] ?? {};
  return Array.from({ length: boxes_length }, (_, at) => boxes[ids[at] ?? '']).filter(
    (box) => box !== undefined,
  );
}

/** It keeps its place, and only moves down. */
export interface FixedElement extends Drawn {
  /** The number of the page's stripe that it stretches. */
  pushes_stripe?: number;
}

export interface FixedIndex {
  elements: Record<string, FixedElement>;
  /** The ids of those that stand lowest. */
  container_bottoms: string[];
}

export function copy_fixed_index(stored?: object | null): FixedIndex {
  const { container_bottoms = [], ...elements } = structuredClone(stored ?? {}) as AuthorValue;
  return { elements, container_bottoms };
}
