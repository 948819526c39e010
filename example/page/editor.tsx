/** @jsxImportSource solid-js */
import './editor.css';
import './settings.ts';
import { For, Show } from 'solid-js';
import { render } from 'solid-js/web';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import { currentRoot } from '@/editor/current_root';
import { registerNewTypeDialog } from '@/editor/dropdown_sets';
import '@/editor/editing';
import { set_data } from '@/editor/editor_language';
import * as editor_router from '@/editor/editor_router';
import { savingStatusText, savingStatusWarning } from '@/editor/editor_signals';
import { MainTab } from '@/editor/main_tab';
import { new_type_dialog } from '@/editor/new_type_dialog';
import { registerEditorRouter, router } from '@/editor/router';
import { appquery } from '@/lang/appquery';
import type { Root } from '@/lang/elements/Root';
import { or_throw } from '@/lib';
import { alert } from '@/platform/alert';
import { run_once } from '@/u/shared/async/autorun';
import { load_app, load_parts, setup } from '@/web/index';
import { at_address } from '../app/at_address.ts';
import { shipped } from '../shipped_app.ts';
import * as add from './editor/add.ts';
import { take_key } from './editor/author.ts';
import { Choice } from './editor/Choice.tsx';
import { keep_checked } from './editor/check_again.ts';
import { Elements } from './editor/Elements.tsx';
import { editor_host } from './editor/host.ts';
import { Issues } from './editor/Issues.tsx';
import { find_installed } from './editor/installed.ts';
import { NewThing } from './editor/NewThing.tsx';
import { NewType, NewTypeButton } from './editor/NewType.tsx';
import { overwritten } from './editor/overwritten.ts';
import { AsText } from './editor/Panel.tsx';
import { Plugins } from './editor/Plugins.tsx';
import { Preview } from './editor/Preview.tsx';
import { Publishing } from './editor/Publishing.tsx';
import { go, open_tab, read } from './editor/place.ts';
import { can_redo, can_undo, redo, undo } from './editor/undo.ts';
import { Workflows } from './editor/Workflows.tsx';

/**
 * Undefined until the set-up at the end of the module assigns the router, hence the type.
 */
declare global {
  /** For a look from outside: browser tests and the console. */
  var editor: typeof editor_router | undefined;
}

/* A small editor: its author makes an app with it, beside others who do. */

const root = () => currentRoot() as Root | null | undefined;

/** It opens as soon as it is there. */
async function make(type: add.RootType, typed: string, create: (name: string) => void) {
  // The check answers with a pair: a problem to show, or the name to use. What follows takes that
  // name and not `typed`, and with a problem nothing is created.
  const [problem, name] = await run_once(add.TIMEOUT, () => add.check_name(type, typed));
  if (problem) {
    alert(problem);
    return;
  }
  create(name);
  // The place refers to a root by its name, so the root has to be created before the editor goes
  // there.
  go({ name, type: null });
}
/**
 * A reusable element is recognised first, whatever `is_mobile` would say of it; only the others
 * are told apart as view or page.
 */
const type_of = (of: Root): add.RootType =>
  of.type() === 'CustomDefinition' ? 'CustomDefinition' : of.is_mobile() ? 'MobileView' : 'Page';

/** Whatever leads to it knows it by its id. */
async function rename(of: Root, typed: string) {
  // Unlike in `make`, the root exists already and has a name, so its own id goes along with the
  // check. A null id is passed as undefined, like an argument left out.
  const check = () => add.check_name(type_of(of), typed, of.id() ?? undefined);
  const [problem, name] = await run_once(add.TIMEOUT, check);
  if (problem) {
    alert(problem);
    return;
  }
  // Only the name is written and the id stays, so references by id need no change.
  of.json.child('name').set(name);
  // The place still holds the old name, which no longer belongs to this root, so it has to follow
  // at once.
  go({ name });
}

/**
 * Whether the new element is for the phone follows from the root that is open; with none open,
 * `!!` turns undefined into false.
 */
const add_reusable = (name: string) => add.add_reusable(name, !!root()?.root_is_mobile());

const all_roots = () => [...appquery.pages(), ...appquery.custom_definitions()];

/** What of the app has no panel here stands in its tab as text: its name, and its place in the definition. */
const WRITTEN: Record<string, [name: string, ...place: string[]][]> = {
  [MainTab.BACKEND_WORKFLOWS]: [['Backend workflows', 'api']],
  [MainTab.DATA]: [
    ['Data types', 'user_types'],
    ['Option sets', 'option_sets'],
  ],
  [MainTab.STYLES]: [['Styles', 'styles']],
  [MainTab.SETTINGS]: [
    ['Settings', 'settings', 'client_safe'],
    ['Private settings', 'settings', 'secure'],
  ],
};

/**
 * Draws the side panel and, in the design tab, the preview. The place's `tab` decides what is
 * shown: the panels for design and workflows also need an open root, while the texts of `WRITTEN`
 * and the plugins do without one. A tab that `WRITTEN` lacks gives undefined, for which `For`
 * draws nothing. The `keyed` parts are built anew for another root, so they keep no state of the
 * one before.
 */
function Editor() {
  // The fallback is an empty list, so the navigation can be drawn before the roots are known. The
  // caption of the delete button looks its name up here as well and has to allow for finding none.
  const roots = createWatcher(
    () => all_roots().map((one) => ({ id: one.id(), name: one.name() ?? '', json: one.json })),
    { fallback: [] },
  );
  // Its result is not used: the watcher is here for what `index_ids` does with the open root.
  createWatcher(add.index_ids, { inputs: [root] });
  keep_checked(root);
  return (
    <>
      <aside>
        <NewTypeButton />
        <button type="button" disabled={!can_undo()} onClick={undo}>
          Undo
        </button>
        <button type="button" disabled={!can_redo()} onClick={redo}>
          Redo
        </button>
        <Publishing roots={all_roots} />
        <output aria-label="Saving" class={savingStatusWarning() ? 'warning' : ''}>
          {savingStatusText()}
        </output>
        <output aria-label="Overwritten">{overwritten()}</output>
        <nav aria-label="Pages">
          <For each={roots()}>
            {({ id, name }) => (
              <Choice
                name={name}
                isChosen={currentRoot()?.id() === id}
                choose={() => go({ name, type: null })}
              />
            )}
          </For>
          <NewThing kind="New view" create={(name) => make('MobileView', name, add.add_view)} />
          <NewThing kind="New page" create={(name) => make('Page', name, add.add_page)} />
          <NewThing
            kind="New reusable element"
            create={(name) => make('CustomDefinition', name, add_reusable)}
          />
        </nav>
        <nav aria-label="Tabs">
          <For each={Object.values(MainTab)}>
            {(tab) => (
              <Choice name={tab} isChosen={read('tab') === tab} choose={() => open_tab(tab)} />
            )}
          </For>
        </nav>
        <Show when={root()} keyed>
          {(of) => (
            <>
              <Show when={read('tab') === MainTab.DESIGN}>
                <NewThing kind="Rename" create={(name) => rename(of, name)} />
                <button type="button" onClick={() => add.delete_root(of)}>
                  Delete {roots().find(({ id }) => id === of.id())?.name}
                </button>
                <Elements root={of} />
              </Show>
              <Show when={read('tab') === MainTab.WORKFLOW}>
                <Workflows root={of} />
              </Show>
            </>
          )}
        </Show>
        <For each={WRITTEN[read('tab') ?? '']}>
          {([name, ...place]) => (
            <AsText
              name={name}
              json={place.reduce((json, key) => json.child(key), appquery.app().json)}
            />
          )}
        </For>
        <Show when={read('tab') === MainTab.PLUGINS}>
          <Plugins />
        </Show>
        <Issues />
      </aside>
      <Show when={read('tab') === MainTab.DESIGN && root()} keyed>
        {(of) => <Preview root={of} />}
      </Show>
    </>
  );
}

// What the author is typing when he leaves is an edit, too. The queue asks for what isn't saved after this.
window.addEventListener(
  'beforeunload',
  () => (document.activeElement as HTMLElement | null)?.blur(),
  { capture: true },
);

// This replaces all that the body holds, so it has to come before `render`, which adds the editor
// to the same body.
document.body.innerHTML = '<div id="mainwindow"></div>';
take_key();
// Its author may place anything.
await load_parts();
setup();
set_data({ saving: 'Saving…', saved: 'Saved', timeout: 'Not saved yet', read_only: 'Read only' });
/**
 * App data handed in through the global wins; otherwise the shipped app is used, with this page's
 * origin as its server.
 */
const data =
  globalThis.example_page_properties?.app_data ?? at_address(window.location.origin, shipped);
// From here the order counts: the app is loaded before `or_throw` is asked for the runtime's
// library.
load_app(data, { is_edit_mode: () => true });
// Members of the host replace those of the same name in the library itself, so all who hold that
// object see them.
Object.assign(or_throw(), editor_host(data));
// Has to precede `router()` below, which relies on a registered router.
registerEditorRouter(editor_router);
globalThis.editor = editor_router;
registerNewTypeDialog(new_type_dialog(NewType));
// The runtime reads settings at any moment, also where nobody could wait for them.
const at_hand = () => {
  // The result is dropped: the call makes the first drawing wait for what it reads, as the
  // settings do.
  find_installed();
  return appquery.app().json.child('settings').raw();
};
// Nothing is drawn until `at_hand` has succeeded. The module itself doesn't wait for that, so its
// last lines are done before the editor appears.
void run_once(60, at_hand).then(() => {
  router().renderEditorRouter();
  render(() => <Editor />, document.body);
});
