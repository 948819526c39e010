import {
  type Accessor,
  batch,
  createMemo,
  createSignal,
  type JSX,
  onCleanup,
  type Setter,
} from 'solid-js';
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

type Entries = Readonly<Record<string, Entry>>;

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
export class MainAxes {
  private readonly options: Options;
  private readonly dimension: 'width' | 'height';
  private readonly entries: Accessor<Entries>;
  private readonly set_entries: Setter<Entries>;
  private readonly in_order: Accessor<[id: string, entry: Entry][]>;
  private readonly axis_of_box = new Map<Element, string>();
  private readonly observer = new ResizeObserver((reports) => this.follow(reports));

  /** The last one that shows. */
  readonly last: Accessor<string | undefined>;
  readonly sorted: Accessor<{ id: string; axis: MainAxis }[]>;

  /** Belongs to the computation that makes it, and ends with it. */
  constructor(options: Options) {
    this.options = options;
    this.dimension = options.is_horizontal ? 'height' : 'width';
    [this.entries, this.set_entries] = createSignal<Entries>({});
    this.in_order = createMemo(() =>
      Object.entries(this.entries()).sort(([, a], [, b]) => a.axis.index - b.axis.index),
    );
    this.last = createMemo(() => this.in_order().findLast(([, { axis }]) => axis.visible)?.[0]);
    this.sorted = createMemo(() => this.in_order().map(([id, { axis }]) => ({ id, axis })));
    onCleanup(() => this.observer.disconnect());
  }

  /** By id. */
  axes(): Record<string, MainAxis> {
    return Object.fromEntries(Object.entries(this.entries()).map(([id, { axis }]) => [id, axis]));
  }
  sizes(): Record<string, number | undefined> {
    return Object.fromEntries(
      Object.entries(this.entries()).map(([id, one]) => [id, one.measured()?.size]),
    );
  }

  register(id: string, axis: MainAxis): Accessor<Css> {
    const [measured, measure] = createSignal<Measured>();
    this.set_entries((before) => ({ ...before, [id]: { axis, measured, measure } }));
    return () => this.placement(id);
  }
  deregister(id: string): void {
    this.set_entries(({ [id]: _gone, ...others }) => others);
  }

  // Measuring.

  observe(cell: WebElementInstance, id: string): void {
    const box = cell.get_outer_canvas()?.[0];
    if (!box) return;
    this.axis_of_box.set(box, id);
    this.observer.observe(box, { box: 'border-box' });
  }
  unobserve(cell: WebElementInstance): void {
    const box = cell.get_outer_canvas()?.[0];
    if (!box) return;
    this.observer.unobserve(box);
    this.axis_of_box.delete(box);
  }

  private size_of(box: Element): number {
    return box.getBoundingClientRect()[this.dimension];
  }
  private follow(reports: readonly ResizeObserverEntry[]): void {
    const shrunk = new Set<string>();
    batch(() => {
      for (const { target } of reports) {
        const id = this.axis_of_box.get(target);
        const entry = id === undefined ? undefined : this.entries()[id];
        if (id === undefined || !entry || shrunk.has(id)) continue;
        if (this.take_size(entry, target)) shrunk.add(id);
      }
    });
    if (shrunk.size) this.remeasure(shrunk);
  }
  /** Whether the cell was the largest of its axis, and is smaller now. */
  private take_size({ axis, measured, measure }: Entry, box: Element): boolean {
    const size = this.size_of(box);
    const { size: current = 0, source } = measured() ?? {};
    if (!axis.visible) measure({ size: 0, source: box });
    else if (axis.mode !== 'fit') {
      if ((box as HTMLElement).offsetParent) measure({ size, source: box });
    } else if (source === box || is_larger(size, current)) {
      measure({ size, source: box });
      return size < current;
    }
    return false;
  }
  /** Looks for the largest cells of these axes, or of all. */
  remeasure(ids?: ReadonlySet<string>): void {
    const largest = new Map<string, Measured>();
    for (const [source, id] of this.axis_of_box) {
      if (ids && !ids.has(id)) continue;
      const size = this.size_of(source);
      const best = largest.get(id);
      if (!best || is_larger(size, best.size)) largest.set(id, { size, source });
    }
    batch(() => {
      for (const [id, found] of largest) this.entries()[id]?.measure(found);
    });
  }

  // Styles.

  /** All cells but those at the end carry the separator. */
  private with_border(length: string | null, id: string): string | undefined {
    if (!length) return undefined;
    return id === this.last() ? length : `calc(${length} + ${this.options.separator().width}px)`;
  }
  private size_or_line({ measured }: Entry): number {
    return measured()?.size ?? this.options.separator().width;
  }

  /** Where the strip of the axis lies behind its cells. */
  private placement(id: string): Css {
    const own = this.entries()[id];
    if (!own) return {};
    const { is_horizontal, separator, padding } = this.options;
    const start = this.in_order()
      .filter(([, { axis }]) => axis.index < own.axis.index)
      .reduce((sum, [, entry]) => sum + this.size_or_line(entry), padding.before());
    const length = this.size_or_line(own) - (id === this.last() ? 0 : separator().width);
    const across = `calc(100% - ${padding.across()}px)`;
    return is_horizontal
      ? { top: `${start}px`, height: `${length}px`, width: across }
      : { [reading_sides().start]: `${start}px`, width: `${length}px`, height: across };
  }

  /** The size of the axis's cells. */
  sizing(id: string): Css {
    const axis = this.entries()[id]?.axis;
    if (!axis?.visible) return { display: 'none' };
    const { dimension } = this;
    const min = this.with_border(axis.minLength, id);
    return {
      [`min-${dimension}`]: min,
      [`max-${dimension}`]: axis.mode === 'fixed' ? min : this.with_border(axis.maxLength, id),
      [dimension]: axis.mode === 'fit' ? 'max-content' : min,
      'flex-grow': axis.mode === 'stretch' ? 1 : 0,
      'flex-shrink': 0,
    };
  }
  /** The largest cell of an axis that fits stays free to shrink. */
  cell_sizing(cell: WebElementInstance, id: string): Css {
    const entry = this.entries()[id];
    const found = entry?.axis.mode === 'fit' ? entry.measured() : undefined;
    if (!entry || !found || found.source === cell.get_outer_canvas()?.[0]) return {};
    const min = this.with_border(entry.axis.minLength, id) ?? '0px';
    return { [`min-${this.dimension}`]: `max(${min}, ${found.size}px)` };
  }
}
