import $ from 'jquery';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { break_lines, type DisplayLine, size_line } from './display_lines';
import { type Box, copy_flow_index, type FlowElement, type FlowIndex } from './indexes';
import { place } from './placing';
import { lowest_shift, push_below } from './pushing';

interface Owner {
  /** Whether it shows all its elements, however narrow it is. */
  shows_all(): boolean;
  /** Is told how much higher its content is than it was drawn. */
  grows(movement: number): void;
}

/**
 * The nodes of a container, for the width that it is given: boxes stand below each other where they find
 * no room side by side, and elements move down when those above them grow. It only writes, and never
 * measures: so the browser lays a page out once, however many containers there are.
 */
export class FlowLayout {
  width: number | undefined = undefined;
  lines: DisplayLine[] = [];
  /** The ids of the elements that are not shown at this width. */
  hidden: string[] = [];
  readonly index: FlowIndex;
  private readonly canvas: JQuery | undefined;
  private readonly owner: Owner;
  private readonly line_nodes: HTMLElement[] = [];
  private readonly box_nodes = new Map<Box, HTMLElement>();
  private line_of = new Map<Box, DisplayLine>();
  private is_laying_out = false;

  constructor(
    canvas: JQuery | undefined,
    stored: Partial<FlowIndex> | null | undefined,
    owner: Owner,
  ) {
    this.canvas = canvas;
    this.owner = owner;
    this.index = copy_flow_index(stored);
  }

  add(instance: WebElementInstance, element: FlowElement): void {
    element.instance = instance;
    if (element.is_attached) this.attach(element);
    const { iw, ih, il, it, iz, top_delta = 0 } = element;
    const { width = iw, height = ih, left = il } = element;
    const box = { width, height, left, top: it + top_delta };
    place(element, { position: 'absolute', 'z-index': iz ?? '', ...box });
  }

  resize(width: number): void {
    this.width = width;
    const shows = this.owner.shows_all() ? () => true : shows_at(width);
    this.lines = break_lines(this.index, width, shows);
    this.line_of = new Map(
      this.lines.flatMap((line) => line.boxes.map(({ box }) => [box, line] as const)),
    );
    this.hidden = this.hide_boxes();
    this.is_laying_out = true;
    try {
      for (const line of this.lines) this.place_line(line, width, shows);
    } finally {
      this.is_laying_out = false;
    }
    for (const node of this.line_nodes.slice(this.lines.length)) node.style.display = 'none';
    this.tell_owner();
  }

  /** Those of which no element is shown. Gives the ids of their elements. */
  private hide_boxes(): string[] {
    const hidden = Object.values(this.index.boxes).filter((box) => !this.line_of.has(box));
    for (const box of hidden) this.box_nodes.get(box)?.style.setProperty('display', 'none');
    return hidden.flatMap(({ contains }) => contains);
  }

  private place_line(line: DisplayLine, width: number, shows: Shows): void {
    const node = this.line_node(line);
    const { widths, margins } = size_line(line, width);
    let left = 0;
    let before: Element | null = null;
    line.boxes.forEach(({ box }, at) => {
      const box_width = widths[at] ?? 0;
      left += margins[at] ?? 0;
      const box_node = this.box_node(box);
      Object.assign(box_node.style, { display: '', left: `${left}px`, width: `${box_width}px` });
      left += box_width;
      // A node that is moved loses the focus, and what its frames show.
      const next: Element | null = before ? before.nextElementSibling : node.firstElementChild;
      if (box_node !== next) node.insertBefore(box_node, next);
      before = box_node;
      for (const id of box.contains) this.place_element(id, box, box_width, shows);
    });
    this.stretch_line(line);
  }

  private place_element(id: string, box: Box, box_width: number, shows: Shows): void {
    const element = this.index.elements[id];
    if (!element) return;
    const is_shown = shows(element);
    if (is_shown !== element.is_attached) {
      element.is_attached = is_shown;
      push_below(element, this.pushing);
      if (is_shown) this.attach(element);
      else element.instance?.drawn_node?.detach();
    }
    if (!is_shown) {
      this.hidden.push(id);
      return;
    }
    const { iw, il, mw, maxw = Number.POSITIVE_INFINITY } = element;
    const least = Math.min(mw, this.width ?? mw);
    const width = Math.min(Math.max(least, (iw * box_width) / box.iw), maxw);
    // It keeps its share of the room that it leaves free.
    const share = box.iw === iw ? 0.5 : il / (box.iw - iw);
    element.width = width;
    element.left = share * (box_width - width);
    place(element, { width, left: element.left });
  }

  private attach({ box: id = '', instance }: FlowElement): void {
    const box = this.index.boxes[id];
    const canvas = instance?.drawn_node;
    if (!box || !canvas) return;
    const node = $(this.box_node(box));
    const { wrapped_canvas_append } = instance.element.E;
    if (wrapped_canvas_append) wrapped_canvas_append(instance, node);
    else node.append(canvas);
  }

  private line_node({ idx, top_margin }: DisplayLine): HTMLElement {
    const node = this.line_nodes[idx] ?? make_node('kestro-r-line');
    if (!this.line_nodes[idx]) {
      this.line_nodes[idx] = node;
      this.canvas?.append(node);
    }
    Object.assign(node.style, { display: '', marginTop: `${top_margin}px` });
    return node;
  }

  private box_node(box: Box): HTMLElement {
    const known = this.box_nodes.get(box);
    if (known) return known;
    const node = make_node('kestro-r-box');
    this.box_nodes.set(box, Object.assign(node, { box_debugging_metadata: box }));
    this.stretch_box(box);
    return node;
  }

  // Heights. An element that grows moves those below it, and the lowest of them its box.

  set_height(element: FlowElement, height: number, writes = true): void {
    if (!writes) delete element.unwritten?.height;
    if (element.height === height) return;
    element.height = height;
    if (writes) place(element, { height });
    const height_delta = height - element.ih;
    if (height_delta === (element.height_delta ?? 0)) return;
    element.height_delta = height_delta;
    push_below(element, this.pushing);
  }

  private get pushing() {
    return {
      elements: this.index.elements,
      // What is hidden gives up its room.
      growth: ({ is_attached, height_delta = 0, ih }: FlowElement) =>
        is_attached === false ? -ih : height_delta,
      moved: (element: FlowElement) =>
        place(element, { top: element.it + (element.top_delta ?? 0) }),
      ends: ({ box: id = '' }: FlowElement) => {
        const box = this.index.boxes[id];
        if (box) this.stretch_box(box);
        this.tell_owner();
      },
    };
  }

  private stretch_box(box: Box): void {
    const height = lowest_shift(box.bottoms, this.pushing) + box.ih - (box.line_gap ?? 0);
    if (height === box.height) return;
    box.height = height;
    this.box_nodes.get(box)?.style.setProperty('height', `${Math.max(0, height)}px`);
    const line = this.line_of.get(box);
    if (line) this.stretch_line(line);
  }

  private stretch_line(line: DisplayLine): void {
    this.line_nodes[line.idx]?.style.setProperty('height', `${line_height(line)}px`);
  }

  /** Also when it has heard the same before: it may have been hidden then. */
  private tell_owner(): void {
    const { lines_length, lines } = this.index;
    if (this.width === undefined || this.is_laying_out || !lines_length) return;
    const height = this.lines.reduce((sum, line) => sum + line.top_margin + line_height(line), 0);
    this.owner.grows(height - (lines[lines_length - 1]?.bottom ?? 0));
  }
}

type Shows = (element: FlowElement) => boolean;

const shows_at =
  (width: number): Shows =>
  ({ rs, rsw = 0 }) =>
    !(rs === '<=' ? width <= rsw : rs === '>' && width > rsw);

export const line_height = ({ boxes }: DisplayLine): number =>
  Math.max(0, ...boxes.map(({ box }) => box.height ?? 0));

const make_node = (name: string): HTMLElement =>
  Object.assign(document.createElement('div'), { className: name });
