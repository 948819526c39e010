import { MINUTE_MS, SECOND_MS } from '@/constants/time';
import { key_of, ListBeginning } from '@/core/core_elements/shared/lists';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { ensure_kestro_error } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import type { Grouping, LoadedItems } from './list_sections';

const PAGE = 25;
/** In seconds. */
const TIME_LIMIT = 30;

/** How many items of each section have been loaded, by its place; nothing where none was asked for. */
export type MaxIndices = readonly (number | undefined)[];

interface Load {
  groupings: Grouping[];
  /** The place of the section to go on with. */
  loadingIndex: number;
  maxIndices: MaxIndices;
  setMaxIndices: (change: (latest: MaxIndices) => MaxIndices) => void;
}

/**
 * Reactive: what the section has loaded, its next page, and one item more, which tells whether others
 * follow. The list reads as many, and so needs no request of its own.
 */
export const fetchChildren = (
  groupings: Grouping[],
  at: number,
  maxIndices: MaxIndices,
): AuthorValue[] =>
  groupings[at]?.listWrapper?.get_children(0, (maxIndices[at] ?? 0) + PAGE + 1) ?? [];

/**
 * Loads the next page of a section. One that has no more hands over to the next section, until one
 * fills a whole page. Gives whether it came to an end without a failure.
 */
export async function updateIndexLogic(load: Load): Promise<boolean> {
  const { groupings, loadingIndex: at, maxIndices, setMaxIndices } = load;
  if (at < 0 || at >= groupings.length) return true;
  try {
    const items = await run_once(TIME_LIMIT, () => fetchChildren(groupings, at, maxIndices));
    const { location } = or_throw();
    if (!items.length && !location.is_online()) {
      await new Promise<void>((resolve) => location.once_online(resolve));
      return updateIndexLogic(load);
    }
    const wanted = (maxIndices[at] ?? 0) + PAGE;
    const is_exhausted = items.length < wanted;
    const loaded = is_exhausted ? items.length : wanted;
    setMaxIndices((latest) => Object.assign([...latest], { [at]: loaded }));
    return is_exhausted ? updateIndexLogic({ ...load, loadingIndex: at + 1 }) : true;
  } catch (failure) {
    log(ensure_kestro_error(failure));
    return false;
  }
}

const FIRST_PAUSE = 30 * SECOND_MS;
const LONGEST_PAUSE = 5 * MINUTE_MS;

/** How far a list has been loaded. It belongs to the list, since a component may be given another. */
class ListLoading {
  /**
   * How many items of each section have been loaded, by what they have in common: sections may come
   * and go. Another map after each load.
   */
  counts: ReadonlyMap<unknown, number> = new Map();
  /** How far it has been scrolled, in points. */
  offset = 0;
  readonly beginning = new ListBeginning();
  private readonly list: ElementInstance;
  private groupings: Grouping[] = [];
  private loadingIndex = -1;
  private is_busy = false;
  /** Looks again at an end that was told of while a page was loading. */
  private look_again: (() => void) | undefined;
  private has_failed = false;
  private pause = FIRST_PAUSE;
  private retry: ReturnType<typeof setTimeout> | undefined;
  /** Draws the list again; there is none while nobody draws it. */
  private redraw: (() => void) | undefined;

  constructor(list: ElementInstance) {
    this.list = list;
  }

  /** Nothing where none was asked for. */
  readonly count_of = ({ group }: Grouping): number | undefined => this.counts.get(key_of(group));

  attach(redraw: () => void): () => void {
    this.redraw = redraw;
    if (this.has_failed) void this.load_more();
    return () => {
      if (this.redraw === redraw) this.redraw = undefined;
      clearTimeout(this.retry);
    };
  }

  /**
   * To be told what the list shows. What somebody would miss is loaded at once: the first page of a
   * section, and what comes between others.
   */
  follow(groupings: Grouping[], loaded: (LoadedItems | undefined)[]): void {
    const last = this.loadingIndex;
    if (!this.find_next(groupings, loaded) || this.has_failed) return;
    const at = this.loadingIndex;
    if (at < last) void this.load_more(groupings.slice(0, last));
    else if (this.count_at(at) < PAGE) void this.load_more();
  }

  /**
   * To be told when the end of what is shown is near. The rest waits until then: a list that grows for
   * days has no cells for all of it. Of each end the list tells once, and a page may be drawn before its
   * load has ended.
   */
  reach_end(groupings: Grouping[], loaded: (LoadedItems | undefined)[]): void {
    if (this.is_busy) this.look_again = () => this.reach_end(groupings, loaded);
    else if (this.find_next(groupings, loaded)) void this.load_more();
  }

  /** Finds the section to go on with, and tells whether it has more. */
  private find_next(groupings: Grouping[], loaded: (LoadedItems | undefined)[]): boolean {
    const found = loaded.findIndex((section) => !section?.atEnd);
    if (found < 0) this.list.state('loading', false);
    const at = found < 0 ? loaded.length - 1 : found;
    this.groupings = groupings;
    this.loadingIndex = at;
    // A page that is loaded but not yet drawn may reach far enough.
    return (loaded[at]?.children.length ?? 0) > this.count_at(at);
  }

  /** Less than any number where no items were asked for. */
  private count_at(at: number): number {
    const section = this.groupings[at];
    return section ? (this.count_of(section) ?? -1) : 0;
  }

  private async load_more(groupings = this.groupings): Promise<void> {
    if (this.is_busy) return;
    this.is_busy = true;
    clearTimeout(this.retry);
    const { loadingIndex } = this;
    const is_done = await updateIndexLogic({
      groupings,
      loadingIndex,
      maxIndices: groupings.map(this.count_of),
      setMaxIndices: (change) => {
        const counts = new Map(this.counts);
        change(groupings.map(this.count_of)).forEach((count, at) => {
          if (count !== undefined) counts.set(key_of(groupings[at]?.group), count);
        });
        this.counts = counts;
        this.redraw?.();
      },
    });
    this.is_busy = false;
    this.has_failed = !is_done;
    if (!is_done) this.try_again();
    else {
      this.pause = FIRST_PAUSE;
      // Another section may have come meanwhile.
      if (this.count_at(this.loadingIndex) < 0) void this.load_more();
      const { look_again } = this;
      this.look_again = undefined;
      look_again?.();
    }
  }

  /** A list too short to be scrolled would never ask again. */
  private try_again(): void {
    const { location } = or_throw();
    const load = () => {
      if (this.redraw && this.has_failed) void this.load_more();
    };
    if (!location.is_online()) {
      location.once_online(load);
      return;
    }
    this.retry = setTimeout(load, this.pause);
    this.pause = Math.min(2 * this.pause, LONGEST_PAUSE);
  }
}

let loadings = new WeakMap<ElementInstance, ListLoading>();

export const loading_of = (list: ElementInstance): ListLoading =>
  get_or_make(loadings, list, () => new ListLoading(list));

/** For another user: each list begins at its top, with its first page. */
export function begin_lists_anew(): void {
  loadings = new WeakMap();
}
