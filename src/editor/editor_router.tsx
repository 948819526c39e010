/** @jsxImportSource solid-js */
import {
  type Location,
  type NavigateOptions,
  Route,
  Router,
  useIsRouting,
  useLocation,
  useSearchParams,
} from '@solidjs/router';
import { createEffect, createMemo, createSignal, on } from 'solid-js';
import { render } from 'solid-js/web';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import { appquery } from '@/lang/appquery';
import type { Root } from '@/lang/elements/Root';
import type { API } from '@/lang/workflow/API';
import { log } from '@/logger';
import { session_storage } from '@/u/client_storage';
import { run_once } from '@/u/shared/async/autorun';
import { get_or_make } from '@/u/shared/get_or_make';
import { own } from '@/u/shared/k_object';
import { edit_mode_only } from '@/u/shared/run_environment';
import { setCurrentRoot } from './current_root';
import { MainTab } from './main_tab';
import type { EditorRouter } from './router';
import { MISSING_ROOT_ID } from './runmode_router';

edit_mode_only();

export { MISSING_ROOT_ID };

// The address, once the router's view is drawn.

type Query = Record<string, string | string[] | undefined>;

export let editorLocation: Location | undefined;
let write_query: ReturnType<typeof useSearchParams>[1];
let is_navigating: () => boolean;
/** Of each registered parameter. */
const values = new Map<string, () => string | null>();
/** Wait for the end of the navigation that runs. */
const when_there: (() => void)[] = [];

const read = (query: Query, name: string): string | null => [own(query, name)].flat()[0] ?? null;

export const getEditorSearchParam: EditorRouter['getEditorSearchParam'] = (name) =>
  values.get(name)?.() ?? null;
export const getEditorPathname = (): string | null => editorLocation?.pathname ?? null;

export const setEditorSearchParams: EditorRouter['setEditorSearchParams'] = (
  changes,
  options,
  callback = () => {},
) => {
  const texts = Object.entries(changes).map(([name, value]): [string, string] => [
    name,
    String(value ?? ''),
  ]);
  const { query } = editorLocation ?? {};
  if (!query) {
    write_document_address(texts);
    callback();
    return;
  }
  if (!options && texts.every(([name, text]) => (read(query, name) ?? '') === text)) {
    callback();
    return;
  }
  // A change during a navigation becomes a part of it.
  if (!is_navigating()) replaces_entry = !!options?.replace;
  write_query(Object.fromEntries(texts), options);
  // Options alone lead nowhere.
  if (is_navigating()) when_there.push(callback);
  else {
    replaces_entry = false;
    callback();
  }
};

function write_document_address(texts: [string, string][]): void {
  const address = new URL(document.location.href);
  for (const [name, text] of texts) {
    if (text) address.searchParams.set(name, text);
    else address.searchParams.delete(name);
  }
  if (address.href !== document.location.href) history.pushState(null, '', address);
}

export const navigateToWfItem: EditorRouter['navigateToWfItem'] = (id, no_stack) => {
  const navStack = !no_stack && (editorLocation?.state as { navStack?: unknown } | null)?.navStack;
  open_wf_item(id, navStack ? { state: { navStack } } : undefined);
};

/** Seconds that the item may take to load. */
const ITEM_TIMEOUT = 30;

function open_wf_item(id: string, options?: Partial<NavigateOptions>): void {
  const is_backend = () => appquery.workflow_item(id)?.root()?.type() === 'API';
  run_once(ITEM_TIMEOUT, is_backend, (_error, backend) => {
    const tab = backend ? MainTab.BACKEND_WORKFLOWS : MainTab.WORKFLOW;
    setEditorSearchParams({ wf_item: id, tab }, options);
  });
}

// The way that the author took. The browser's own history can't be read.

/** The addresses behind the present one, the last one on top. */
const way: string[] = [];
const [previous, set_previous] = createSignal<string>();
let goes_back = false;
/** The next address stands in place of the present one. */
let replaces_entry = false;

export const previousSearch = (name: string): string | null =>
  new URLSearchParams(previous()).get(name);

window.addEventListener('popstate', () => {
  if (way.at(-1) !== document.location.search) return;
  goes_back = true;
  way.pop();
  set_previous(way.at(-1));
});

function leave(left: string): void {
  const is_new = !goes_back && !replaces_entry;
  goes_back = false;
  replaces_entry = false;
  if (!is_new) return;
  way.push(left);
  set_previous(left);
}

// Parameters that belong in some tabs only.

interface Dependencies {
  /** By the name of the other parameter: its values with which this one belongs. */
  on: Map<string, readonly string[]>;
  saves: boolean;
}
const dependencies = new Map<string, Dependencies>();
/** Of parameters that don't belong at present. */
const saved = new Map<string, string>();

export const registerParameterDependency: EditorRouter['registerParameterDependency'] = (
  name,
  others,
  saves = false,
) => {
  const known = get_or_make(dependencies, name, () => ({ on: new Map(), saves }));
  known.saves ||= saves;
  for (const [other, allowed] of Object.entries(others)) {
    if (!known.on.has(other)) known.on.set(other, allowed);
  }
};

export const updateSavedValue = (name: string, value: string): void => void saved.set(name, value);

export const getParameterUpdates: EditorRouter['getParameterUpdates'] = (
  { query },
  changed,
  value,
) => {
  const updates: Record<string, string | null> = {};
  const present = read(query, changed);
  if (present === null || present === value) return updates;
  updates[changed] = value;
  for (const [name, { on: others, saves }] of dependencies) {
    if (name === changed) continue;
    const belongs = !!others.get(changed)?.includes(value);
    const current = read(query, name);
    const waiting = saved.get(name);
    if (current !== null && !belongs) {
      updates[name] = null;
      if (saves) saved.set(name, current);
    } else if (current === null && belongs && waiting !== undefined) {
      updates[name] = waiting;
      saved.delete(name);
    }
  }
  return updates;
};

// What was selected in each root.

export const pageMapping: EditorRouter['pageMapping'] = Object.create(null);

/** The parameter that selects several nodes at once. */
const ELEMENTS = 'elements';
const SEPARATOR = '-';

const split = (name: string, value: string | null): string[] => {
  if (!value) return [];
  return name === ELEMENTS ? value.split(SEPARATOR) : [value];
};

/**
 * Under the name by which the author has found it the browser keeps the root's id: a colleague may rename what he has
 * open, and the way back leads to the old name, also after the page was loaded anew.
 */
const key_of_found = (name: string) => `found_root_${name}`;

function note_found(name: string, id: string): void {
  const key = key_of_found(name);
  try {
    if (session_storage?.getItem(key) !== id) session_storage?.setItem(key, id);
  } catch (failure) {
    log(failure);
  }
}

function find_root(name: string | null, type: string | null): Root | API | null {
  if (type === 'api') return appquery.api();
  const wanted = name ?? 'index';
  const root = appquery.get_page_by_name(wanted) ?? appquery.get_custom_by_name(wanted);
  if (root) {
    note_found(wanted, root.id() ?? '');
    return root;
  }
  const id = session_storage?.getItem(key_of_found(wanted));
  if (!id) return null;
  const known = [appquery.page(id), appquery.custom_definition(id)];
  return known.find((one) => one?.exists()) ?? null;
}

/** Nothing, unless the root has another name than the address says. */
function new_name(name: string | null, type: string | null): string | undefined {
  const root = find_root(name, type);
  const now = root?.type() === 'API' ? undefined : root?.name();
  return now && now !== (name ?? 'index') ? now : undefined;
}

/**
 * A selection comes back when the author arrives at its root, or at a tab in which it is shown. What is
 * cleared there stays so: else nobody could clear a selection, nor go back to before it.
 */
export function createRootSelectionsTracker(name: string): void {
  const param = (other: string) => () => read(editorLocation?.query ?? {}, other);
  const place = [param('name'), param('type'), param('tab')];
  let has_arrived = true;
  createEffect(
    on(place, () => {
      has_arrived = true;
    }),
  );

  const selection = createWatcher(
    (root_name, type, tab: string | null, value: string | null) => {
      const root_id = find_root(root_name, type)?.id() ?? MISSING_ROOT_ID;
      const of_root = (ids: string[]) =>
        ids.filter((id) => {
          const node = appquery.by_id(id);
          return !!node?.exists() && (node.root()?.id() ?? MISSING_ROOT_ID) === root_id;
        });
      const remembered = [own(pageMapping[root_id], name) ?? []].flat();
      const selected = of_root(split(name, value));
      return { root_id, tab, value, selected, remembered: of_root(remembered) };
    },
    { inputs: [...place, param(name)] },
  );

  createEffect(
    on(selection, (now) => {
      if (!now) return;
      const { root_id, tab, value, selected, remembered } = now;
      const arrives = has_arrived;
      has_arrived = false;
      const [first] = selected;
      pageMapping[root_id] ??= {};
      const of_root = pageMapping[root_id];
      if (first) of_root[name] = name === ELEMENTS ? selected : first;

      const tabs = dependencies.get(name)?.on.get('tab');
      const is_shown = tab !== null && (!tabs || tabs.includes(tab));
      if (!arrives) {
        if (!value && (is_shown || tab === null)) delete of_root[name];
      } else if (is_shown) {
        const restored = (first ? selected : remembered).join(SEPARATOR);
        if (restored && restored !== value) restore(name, restored);
      }
    }),
  );
}

/** Without an entry of its own in the history, where it would stand in the way back. */
const in_place = () => ({ replace: true, state: editorLocation?.state ?? undefined });

function restore(name: string, value: string): void {
  const options = in_place();
  const item = appquery.by_id(value);
  if (item && 'event' in item && item.event()) open_wf_item(value, options);
  else setEditorSearchParams({ [name]: value }, options);
}

// The router itself.

function RouterView(): null {
  const location = useLocation();
  const [query, set_query] = useSearchParams();
  is_navigating = useIsRouting();
  write_query = set_query;
  editorLocation = location;

  const param = (name: string) => createMemo(() => read(query, name));
  const root = createWatcher(find_root, { inputs: [param('name'), param('type')] });
  const current = createMemo(root, undefined, {
    equals: (before, now) => before?.id() === now?.id(),
  });
  setCurrentRoot(current);
  const renamed = createWatcher(new_name, { inputs: [param('name'), param('type')] });
  createEffect(on(renamed, (name) => name && setEditorSearchParams({ name }, in_place())));

  // Stands before the next, which ends the navigation.
  createEffect<string | undefined>((left) => {
    const { search } = location;
    if (left !== undefined) leave(left);
    return search;
  });
  createEffect(() => {
    if (is_navigating()) return;
    replaces_entry = false;
    for (const callback of when_there.splice(0)) callback();
  });

  registerParameterDependency(ELEMENTS, { tab: [MainTab.DESIGN] }, true);
  const workflow_tabs = [MainTab.WORKFLOW, MainTab.BACKEND_WORKFLOWS];
  registerParameterDependency('wf_item', { tab: workflow_tabs }, true);
  for (const name of ['wf_item', ELEMENTS, 'tab', 'name', 'type']) {
    // The others select nothing in a root.
    if (dependencies.has(name)) createRootSelectionsTracker(name);
    values.set(name, param(name));
  }

  return null;
}

export function renderEditorRouter(): void {
  const holder = document.getElementById('mainwindow');
  if (!holder) throw new Error('The editor has no main window to draw its router in');
  render(
    () => (
      // Links lead out of the editor, as their author means them to.
      <Router explicitLinks preload={false}>
        <Route path={['/page', '/:version/page']} component={RouterView} />
      </Router>
    ),
    holder,
  );
}
