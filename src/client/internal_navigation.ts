import { speaks_otherwise } from '@/languages';
import { or_throw } from '@/lib';
import { error as log_error } from '@/logger';
import type { QueryFields } from '@/shared/url_parts';
import { ensure_kestro_error } from '@/u/shared/errors';
import {
  add_entry,
  begin_positions,
  keep_position,
  return_to_position,
  take_entry,
} from './scroll_positions';

/*
 * A web page that leads to another page of the same app without loading the document anew. It does so
 * only where its address asks for it.
 */

export const FORCE_INTERNAL_NAV_PARAM = '__internalNav';
/** Marks a page that was loaded anew to compare the two ways. */
export const EXPERIMENT_PARAM = 'navigate_internally';
/** Of first navigations. */
const CONTROL_SHARE = 0;

interface HistoryEntry {
  path: string;
  query: Record<string, string>;
  /** Counts the entries. */
  entry?: number;
}

/** Segments of a path, as addresses and the history have it. */
const join = (segments: readonly string[] = []): string => segments.join('/');

export const internal_navigation_enabled = (): boolean =>
  or_throw().location.get_query()[FORCE_INTERNAL_NAV_PARAM] === 'true';

/** Whether this page load belongs to those that load each page anew, to compare. */
export function in_experimental_control_group(): boolean {
  globalThis._kestro_page_load_data ??= {};
  const is_first = !globalThis._kestro_page_load_data.navigated;
  globalThis._kestro_page_load_data.navigated = true;
  return is_first && Math.random() < CONTROL_SHARE;
}

type Link = { external: string } | { page: string; path: string[]; query: Record<string, string> };

/** Another version of the app is another app, and a page in another language another document. */
function classify(url: string): Link {
  const here = or_throw().location;
  const there = Object.assign(Object.create(here), { base_url: url }) as typeof here;
  const [from, to] = [here.get_pieces(), there.get_pieces()];
  const is_same = (['appname', 'app_version', 'domain'] as const).every(
    (piece) => from[piece] === to[piece],
  );
  return is_same && !speaks_otherwise(there.get_query())
    ? { page: there.get_page(), path: to.path ?? [], query: there.get_query() }
    : { external: url };
}

/** For the click on a link. */
export function internal_navigation_handler(event: MouseEvent): void {
  const link = event.currentTarget as HTMLAnchorElement;
  const wants_more = event.altKey || event.ctrlKey || event.shiftKey || event.metaKey;
  if (!internal_navigation_enabled() || link.target !== '_self') return;
  if (event.button !== 0 || wants_more || !/^https?:$/.test(link.protocol)) return;
  const target = classify(link.href);
  if ('external' in target) return;
  event.preventDefault();
  if (or_throw().workflow.prompt_to_leave_page()) navigate_to_page(join(target.path), target.query);
}

/** For the links in a text. Where they name no window, they mean this one. */
export function add_internal_navigation_handlers(root: ParentNode): void {
  for (const link of root.querySelectorAll('a')) {
    link.target ||= '_self';
    link.addEventListener('click', internal_navigation_handler);
  }
}

/** Opens a page of the app: the path names it, and the thing that it shows. */
export function navigate_to_page(path: string, query?: QueryFields | null): void {
  const { location } = or_throw();
  if (!internal_navigation_enabled()) location.change_page(path, query);
  else if (in_experimental_control_group()) {
    location.change_page(path, { ...query, [EXPERIMENT_PARAM]: 'false' });
  } else switch_to(path, query, () => update_url(path, query));
}

/** Whoever can't switch within the document loads the page. */
function switch_to(path: string, query: QueryFields | null | undefined, on_switched: () => void) {
  const name = path.split('/', 1)[0] || 'index';
  keep_position();
  if (globalThis.switch_page?.(name, on_switched)) return_to_position();
  else or_throw().location.change_page(path, query);
}

export function update_url(path: string, query?: QueryFields | null): void {
  const { location, pageparam } = or_throw();
  // A workflow goes on once.
  const { resume: _resume, ...lasting } = query ?? {};
  const state = { path, query: lasting, entry: add_entry() };
  window.history.pushState(state, '', location.get_page_url(path, query));
  pageparam.invalidate();
}

/** So that the way back to the first page is known, too. A second entry would be a step back to nowhere. */
export function push_initial_browser_state(): void {
  if (!internal_navigation_enabled()) return;
  const { location } = or_throw();
  const path = join(location.get_pieces().path);
  const { entry = 0 } = (window.history.state ?? {}) as Partial<HistoryEntry>;
  begin_positions(entry);
  window.history.replaceState({ path, query: location.get_query(), entry }, '');
}

/**
 * For the browser's ways back and forward. They move within the history and add nothing to it. An entry
 * with a path was made here, so its page has to be drawn, whatever the address asks for now.
 */
export function add_popstate_handler(): void {
  window.addEventListener('popstate', (event) => {
    const show_thing = () => or_throw().pageparam.invalidate();
    const state = event.state as HistoryEntry | null;
    if (typeof state?.path !== 'string') {
      show_thing();
      return;
    }
    switch_to(state.path, state.query, () => {
      take_entry(state.entry ?? 0);
      show_thing();
    });
  });
}

/** Before another page is drawn in the same document. */
export function unload_page(): void {
  try {
    const { element, workflow } = or_throw();
    element.get_page()?.destroy();
    workflow.cancel_all_workflows();
  } catch (failure) {
    log_error('Error while unloading page', { error: ensure_kestro_error(failure) });
  }
  document.body.replaceChildren();
}
