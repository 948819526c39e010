import Yoga, {
  Align,
  Display,
  Edge,
  Errata,
  FlexDirection,
  Gutter,
  Justify,
  MeasureMode,
  type Node,
  Overflow,
  PositionType,
  Wrap,
} from 'yoga-layout';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import { text_of } from './phone_text.ts';

/** What a phone draws. */
export interface Drawn {
  /** The same for all copies of a view, as its properties and children change. */
  tag: number;
  /** What the renderer knows the view by. */
  handle: unknown;
  view: string;
  props: Record<string, AuthorValue>;
  children: Drawn[];
  /** Tells the library for animations that this is the platform's. */
  REANIMATED_MAGIC_KEY?: true;
}

/** In points, from the corner of the screen. */
export interface Frame {
  left: number;
  top: number;
  width: number;
  height: number;
}

const rules = (errata: Errata) => {
  const config = Yoga.Config.create();
  config.setErrata(errata);
  return config;
};
/** Phones keep the old errors of their layout engine, but for what asks for none. */
const [phone_rules, strict_rules] = [rules(Errata.All), rules(Errata.None)];
/** In points. */
const PIXEL = 1;

/**
 * Places all that is drawn with the layout engine of phones. Letters count as half as wide as high.
 */
export function lay_out(screen: Drawn[], width: number, height: number): Map<Drawn, Frame> {
  const nodes = new Map<Drawn, Node>();
  function build(drawn: Drawn, config = phone_rules): Node {
    const { view, props, children } = drawn;
    const inside = view === 'LayoutConformance' && props.mode === 'strict' ? strict_rules : config;
    const node = Yoga.Node.createWithConfig(inside);
    nodes.set(drawn, node);
    for (const [name, value] of Object.entries(props)) apply(node, name, value);
    if (/^RNSScreen$|HeaderConfig/.test(view)) fill(node);
    if (view === 'RCTText') measure_text(node, text_of(drawn), props);
    else if (!view.startsWith('RNSVG')) {
      for (const child of children) node.insertChild(build(child, inside), node.getChildCount());
    }
    return node;
  }
  const props = { width, height };
  const root: Drawn = { tag: 0, handle: null, view: 'RCTView', props, children: screen };
  const node = build(root);
  node.calculateLayout(width, height);

  const frames = new Map<Drawn, Frame>();
  function place(drawn: Drawn, around: Frame): void {
    const found = nodes.get(drawn)?.getComputedLayout();
    if (!found) return;
    const [{ translateY = 0 } = {}] = drawn.props.transform ?? [];
    // What moves has no place here.
    const shift = Number.isFinite(translateY) ? translateY : 0;
    const [left, top] = [around.left + found.left, around.top + found.top + shift];
    const frame = drawn.props.display === 'contents' ? around : { ...found, left, top };
    frames.set(drawn, frame);
    for (const child of drawn.children) place(child, frame);
  }
  place(root, { left: 0, top: 0, width, height });
  node.freeRecursive();
  return frames;
}

/** What reaches sideways out of the view around it, and can't be scrolled to. */
export function what_sticks_out(frames: Map<Drawn, Frame>): string[] {
  const found = [...frames].flatMap(([{ view, children }, around]) =>
    children.filter((child) => {
      const frame = frames.get(child);
      if (!frame || child.props.position === 'absolute' || view.includes('Scroll')) return false;
      // Texts are rounded up, and who gives a view a negative margin wants it to reach out.
      const room = Math.max(PIXEL, -(child.props.marginHorizontal ?? 0));
      const [start, end] = [around.left - room, around.left + around.width + room];
      return frame.left < start || frame.left + frame.width > end;
    }),
  );
  return found.map((drawn) => text_of(drawn) || drawn.view);
}

/** Navigation places its own views. */
function fill(node: Node): void {
  node.setPositionType(PositionType.Absolute);
  node.setWidth('100%');
  node.setHeight('100%');
}

const LETTER = 14;

function measure_text(node: Node, text: string, props: Drawn['props']): void {
  const { fontSize = LETTER, lineHeight = fontSize } = props;
  const full = (text.length * fontSize) / 2;
  node.setMeasureFunc((room, mode) => {
    const width = mode === MeasureMode.Undefined ? full : Math.min(full, room);
    const lines = Math.ceil(full / Math.max(width, 1));
    return { width: mode === MeasureMode.Exactly ? room : width, height: lines * lineHeight };
  });
}

const kinds: Record<string, [setter: string, values: object]> = {
  alignContent: ['setAlignContent', Align],
  alignItems: ['setAlignItems', Align],
  alignSelf: ['setAlignSelf', Align],
  display: ['setDisplay', Display],
  flexDirection: ['setFlexDirection', FlexDirection],
  flexWrap: ['setFlexWrap', Wrap],
  justifyContent: ['setJustifyContent', Justify],
  overflow: ['setOverflow', Overflow],
  position: ['setPositionType', PositionType],
};
const gaps: Record<string, Gutter> = {
  gap: Gutter.All,
  rowGap: Gutter.Row,
  columnGap: Gutter.Column,
};
const in_capitals = (name: string) =>
  name.replace(/(^|-)\w/g, (start) => start.slice(-1).toUpperCase());

/** One key of a style; the engine knows nothing of colours and the like. */
function apply(node: AuthorValue, name: string, value: AuthorValue): void {
  if (name in kinds) {
    const [setter, values] = kinds[name] as (typeof kinds)[string];
    const known = (values as AuthorValue)[in_capitals(String(value))];
    if (known !== undefined) node[setter](known);
    return;
  }
  if (!Number.isFinite(value) && !/^(-?[\d.]+%|auto)$/.test(value)) return;
  if (name in gaps) {
    node.setGap(gaps[name], value);
    return;
  }
  const [, kind = '', side = ''] =
    /^(margin|padding|border|)(Top|Right|Bottom|Left|Vertical|Horizontal|)(?:Width)?$/i.exec(
      name,
    ) ?? [];
  const edge = (Edge as AuthorValue)[in_capitals(side) || 'All'];
  if (kind || side) node[`set${in_capitals(kind || 'position')}`](edge, value);
  else node[`set${in_capitals(name)}`]?.(value);
}
