import { type Accessor, batch, createMemo, createSignal, type JSX, onCleanup } from 'solid-js';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { reading_sides } from '../reading_sides';
import type { Separator } from './separators';

/** A column of a table, or a row where the table is horizontal. Read it as it is needed: it changes. */
export interface MainAxis {
  readonly index: number;
  /** CSS lengths. */
  readonly minLength: string;
  readonly maxLength: string | null;
  readonly mode: 'fixed' | 'fit' | 'stretch';
  readonly visible: boolean;
}

/** The size that an axis was measured to have, and the cell that has it. */
interface Measured {
  size: number;
  source: Element;
}

interface Entry {
  axis: MainAxis;
  measured: Accessor<Measured | undefined>;
  measure(found: Measured): void;
}

interface Options {
  is_horizontal: boolean;
  separator: Accessor<Separator>;
  /** Pixels before the first axis, and CSS lengths around them. */
  padding: { before: Accessor<number>; across: Accessor<number> };
}

/** What a cell of the axis has, and the strip behind all its cells. */
export type Css = JSX.CSSProperties;

/** To the hundredth of a pixel. */
const is_larger = (a: number, b: number): boolean => Math.floor(a * 100) > b * 100;

/**
 * Keeps the cells of each main axis in line. Every cell tells how large it is; an axis that fits what it
 * holds is as large as the largest, and the others follow that one.
 */
export function create_main_axes({ is_horizontal, separator, padding }: Options) {
  const dimension = is_horizontal ? 'height' : 'width';
  const [entries, set_entries] = createSignal<Readonly<Record<string, Entry>>>({});
  const axis_of_box = new Map<Element, string>();

  const sorted = createMemo(() =>
    Object.entries(entries()).sort(([, a], [, b]) => a.axis.index - b.axis.index),
  );
  const last = createMemo(() => sorted().findLast(([, { axis }]) => axis.visible)?.[0]);

  /** All cells but those at the end carry the separator. */
  const with_border = (length: string | null, id: string): string | undefined => {
    if (!length) return undefined;
    return id === last() ? length : `calc(${length} + ${separator().width}px)`;
  };

  const size_of = (box: Element): number => box.getBoundingClientRect()[dimension];

  function remeasure(ids: ReadonlySet<string> | undefined): void {
    const largest = new Map<string, Measured>();
    for (const [source, id] of axis_of_box) {
      if (ids && !ids.has(id)) continue;
      const size = size_of(source);
      const best = largest.get(id);
      if (!best || Math.floor(best.size * 100) < size * 100) largest.set(id, { size, source });
    }
    batch(() => {
      for (const [id, found] of largest) entries()[id]?.measure(found);
    });
  }

  const sizes = new ResizeObserver((reports) => {
    const shrunk = new Set<string>();
    batch(() => {
      for (const { target } of reports) {
        const id = axis_of_box.get(target);
        const entry = id === undefined ? undefined : entries()[id];
        if (id === undefined || !entry || shrunk.has(id)) continue;
        const { axis, measured, measure } = entry;
        const size = size_of(target);
        const { size: current = 0, source } = measured() ?? {};
        if (!axis.visible) measure({ size: 0, source: target });
        else if (axis.mode !== 'fit') {
          if ((target as HTMLElement).offsetParent) measure({ size, source: target });
        } else if (source === target || is_larger(size, current)) {
          measure({ size, source: target });
          if (size < current) shrunk.add(id);
        }
      }
    });
    if (shrunk.size) remeasure(shrunk);
  });
  onCleanup(() => sizes.disconnect());

  const size_or_line = ({ measured }: Entry): number => measured()?.size ?? separator().width;

  /** Where the strip of the axis lies behind its cells. */
  function placement(id: string): Css {
    const own = entries()[id];
    if (!own) return {};
    const start = sorted()
      .filter(([, { axis }]) => axis.index < own.axis.index)
      .reduce((sum, [, entry]) => sum + size_or_line(entry), padding.before());
    const length = size_or_line(own) - (id === last() ? 0 : separator().width);
    const across = `calc(100% - ${padding.across()}px)`;
    return is_horizontal
      ? { top: `${start}px`, height: `${length}px`, width: across }
      : { [reading_sides().start]: `${start}px`, width: `${length}px`, height: across };
  }

  return {
    last,
    sorted: createMemo(() => sorted().map(([id, { axis }]) => ({ id, axis }))),
    remeasure,
    /** By id. */
    axes: (): Record<string, MainAxis> =>
      Object.fromEntries(Object.entries(entries()).map(([id, { axis }]) => [id, axis])),
    sizes: (): Record<string, number | undefined> =>
      Object.fromEntries(Object.entries(entries()).map(([id, one]) => [id, one.measured()?.size])),

    register(id: string, axis: MainAxis): Accessor<Css> {
      const [measured, measure] = createSignal<Measured>();
      set_entries((before) => ({ ...before, [id]: { axis, measured, measure } }));
      return () => placement(id);
    },
    deregister(id: string): void {
      set_entries(({ [id]: _gone, ...others }) => others);
    },

    observe(cell: WebElementInstance, id: string): void {
      const box = cell.get_outer_canvas()?.[0];
      if (!box) return;
      axis_of_box.set(box, id);
      sizes.observe(box, { box: 'border-box' });
    },
    unobserve(cell: WebElementInstance): void {
      const box = cell.get_outer_canvas()?.[0];
      if (!box) return;
      sizes.unobserve(box);
      axis_of_box.delete(box);
    },

    /** The size of the axis's cells. */
    sizing(id: string): Css {
      const axis = entries()[id]?.axis;
      if (!axis?.visible) return { display: 'none' };
      const min = with_border(axis.minLength, id);
      return {
        [`min-${dimension}`]: min,
        [`max-${dimension}`]: axis.mode === 'fixed' ? min : with_border(axis.maxLength, id),
        [dimension]: axis.mode === 'fit' ? 'max-content' : min,
        'flex-grow': axis.mode === 'stretch' ? 1 : 0,
        'flex-shrink': 0,
      };
    },
    /** The largest cell of an axis that fits stays free to shrink. */
    cell_sizing(cell: WebElementInstance, id: string): Css {
      const entry = entries()[id];
      const found = entry?.axis.mode === 'fit' ? entry.measured() : undefined;
      if (!entry || !found || found.source === cell.get_outer_canvas()?.[0]) return {};
      const min = with_border(entry.axis.minLength, id) ?? '0px';
      return { [`min-${dimension}`]: `max(${min}, ${found.size}px)` };
    },
  };
}
