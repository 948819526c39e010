/** @jsxImportSource solid-js */
import './editor.css';
import './settings.ts';
import {
  createEffect,
  createMemo,
  createSignal,
  For,
  on,
  onCleanup,
  Show,
  untrack,
} from 'solid-js';
import { render } from 'solid-js/web';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import { currentRoot } from '@/editor/current_root';
import { customTypeAccelerator, registerNewTypeDialog } from '@/editor/dropdown_sets';
import '@/editor/editing';
import { set_data } from '@/editor/editor_language';
import * as editor_router from '@/editor/editor_router';
import { savingStatusText, savingStatusWarning } from '@/editor/editor_signals';
import type { EditedElement } from '@/editor/host';
import { MainTab } from '@/editor/main_tab';
import { type NewTypeDialogProps, new_type_dialog } from '@/editor/new_type_dialog';
import { registerEditorRouter, router } from '@/editor/router';
import { selectWorkflowItem } from '@/editor/select_workflow_item';
import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { or_throw } from '@/lib';
import { run_once } from '@/u/shared/async/autorun';
import { load_app, setup } from '@/web/index';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { appData } from '../app/index.ts';
import { definition } from '../served_app.ts';
import { Canvas, make_instance } from './canvas.tsx';
import * as add from './editor/add.ts';
import { take_key } from './editor/author.ts';
import type { Issue } from './editor/check_issues.ts';
import { editor_host } from './editor/host.ts';
import { AsText, Panel } from './editor/Panel.tsx';
import { publish } from './editor/publish.ts';

declare global {
  /** For a look from outside: browser tests and the console. */
  var editor: typeof editor_router | undefined;
}

/* A small editor: its author makes an app with it, beside others who do. */

const read = (name: string) => router().getEditorSearchParam(name);
const go = (changes: Record<string, string | null>) => router().setEditorSearchParams(changes);

function open_tab(tab: string): void {
  const { editorLocation, getParameterUpdates } = router();
  if (editorLocation && read('tab')) go(getParameterUpdates(editorLocation, 'tab', tab));
  else go({ tab });
}

function Choice(props: { name: string; isChosen: boolean; choose(): void; id?: string }) {
  return (
    <button
      type="button"
      data-id={props.id}
      aria-pressed={props.isChosen}
      onClick={() => props.choose()}
    >
      {props.name}
    </button>
  );
}

/** A name that is asked for, and what is made with it. */
function NewThing(props: { kind: string; create(name: string): void }) {
  const create = () => {
    const name = window.prompt(`${props.kind}: its name`);
    if (name) props.create(name);
  };
  return (
    <button type="button" onClick={create}>
      {props.kind}
    </button>
  );
}

const root = () => currentRoot() as Root | null | undefined;

interface Placed {
  element: GenericElement;
  id: string;
  name: string;
  depth: number;
}

const placed = (holder: GenericElement | null | undefined, depth = 0): Placed[] =>
  (holder ? add.elements_of(holder) : []).flatMap((element) => {
    // The canvas draws only what has come.
    element.get_style_if_exists()?.raw();
    return [
      { element, id: element.id() ?? '', name: element.get_name(), depth },
      ...placed(element, depth + 1),
    ];
  });

const selection = () => read('elements')?.split('-') ?? [];

/** Milliseconds: what changes together is drawn together. */
const GATHERING_TIME = 50;

/** The page as it is made. What comes or goes has it drawn anew. */
function Preview(props: { root: Root }) {
  const [drawn, draw] = createSignal<WebElementInstance>();
  const elements = createWatcher(placed, { inputs: [() => props.root] });
  const ids = createMemo(() =>
    elements()
      ?.map(({ id }) => id)
      .join(),
  );
  createEffect(
    on(ids, (known) => {
      if (known === undefined) return;
      const timer = setTimeout(() => {
        untrack(drawn)?.destroy();
        draw(make_instance(props.root, 'edit'));
      }, GATHERING_TIME);
      onCleanup(() => clearTimeout(timer));
    }),
  );
  onCleanup(() => untrack(drawn)?.destroy());
  return (
    <section aria-label="Canvas">
      <Show when={drawn()} keyed>
        {(instance) => <Canvas instance={instance} />}
      </Show>
    </section>
  );
}

function Elements(props: { root: Root }) {
  const elements = createWatcher(placed, { inputs: [() => props.root], fallback: [] });
  const types = createWatcher(add.types_for, { inputs: [() => props.root], fallback: [] });
  /** On a page that is opened for the first time, the address still names elements of the last one. */
  const selected = () => elements().filter(({ id }) => selection().includes(id));
  const toggle = (id: string) => {
    const others = selected().flatMap((one) => (one.id === id ? [] : one.id));
    go({ elements: (others.length < selected().length ? others : [...others, id]).join('-') });
  };
  const parent = () => {
    const [only] = selected();
    return (only?.element.can_have_children() ? only.element : props.root) as EditedElement;
  };
  const only = () => (selected().length === 1 ? selected()[0] : undefined);
  return (
    <>
      <section aria-label="Elements">
        <For each={elements()}>
          {({ id, name, depth }) => (
            <div style={{ 'padding-left': `${depth}em` }}>
              <Choice name={name} isChosen={selection().includes(id)} choose={() => toggle(id)} />
            </div>
          )}
        </For>
      </section>
      <select
        aria-label="New element"
        onChange={({ currentTarget }) => {
          add.add_element(parent(), currentTarget.value);
          currentTarget.value = '';
        }}
      >
        <option value="">New element…</option>
        <For each={types()}>{([type, display]) => <option value={type}>{display}</option>}</For>
      </select>
      <Show
        when={only()}
        keyed
        fallback={<Panel element={props.root as unknown as EditedElement} />}
      >
        {({ element, id, name }) => (
          <>
            <Panel element={element as EditedElement} />
            <button type="button" onClick={() => add.add_workflow(props.root, id)}>
              When it is pressed…
            </button>
            <AsText name={name} json={element.json} />
          </>
        )}
      </Show>
    </>
  );
}

function Workflows(props: { root: Root }) {
  const events = createWatcher((of: Root) => [...of.events()], {
    inputs: [() => props.root],
    fallback: [],
  });
  const chosen = () => events().find((event) => event.id() === read('wf_item'));
  return (
    <>
      <section aria-label="Workflows">
        <For each={events()}>
          {(event) => (
            <Choice
              id={event.id() ?? ''}
              name={event.id() ?? ''}
              isChosen={read('wf_item') === event.id()}
              choose={() => selectWorkflowItem(event.id() ?? '', ([node]) => node?.focus())}
            />
          )}
        </For>
      </section>
      <Show when={chosen()} keyed>
        {(event) => <AsText name="Workflow" json={event.json} />}
      </Show>
    </>
  );
}

function NewType(props: NewTypeDialogProps) {
  const [name, set_name] = createSignal('');
  const create = () => {
    add.add_type(name());
    props.close();
    props.onCreated(true, name());
  };
  return (
    <dialog open={props.isShown}>
      <input aria-label="Name" onInput={(event) => set_name(event.currentTarget.value)} />
      <button type="button" onClick={create}>
        Create
      </button>
    </dialog>
  );
}

/** Offers to make a data type, and names what was made. */
function NewTypeButton() {
  const accelerator = customTypeAccelerator();
  const [made, set_made] = createSignal('');
  return (
    <>
      <button type="button" onClick={() => accelerator.onClick((_, name) => set_made(name))}>
        {accelerator.display}
      </button>
      <output aria-label="New type">{made()}</output>
    </>
  );
}

const all_roots = () => [...appquery.pages(), ...appquery.custom_definitions()];

/** What is wrong on the pages that somebody has worked on since the issue checker was there. */
const all_issues = (): Issue[] =>
  Object.values<string>(appquery.app().json.raw_index('issues_list') ?? {}).flatMap((issues) =>
    JSON.parse(issues),
  );

function Publishing() {
  const [state, set_state] = createSignal('');
  const start = async () => {
    set_state('Publishing…');
    await publish().then(
      () => set_state('Published'),
      (error) => set_state(`Not published: ${error}`),
    );
  };
  return (
    <>
      <button type="button" onClick={start}>
        Publish
      </button>
      <output aria-label="Publishing">{state()}</output>
    </>
  );
}

function Editor() {
  const roots = createWatcher(
    () => all_roots().map((one) => ({ id: one.id(), name: one.name() ?? '', json: one.json })),
    { fallback: [] },
  );
  const issues = createWatcher(all_issues, { fallback: [] });
  createWatcher(add.index_ids, { inputs: [root] });
  return (
    <>
      <aside>
        <NewTypeButton />
        <Publishing />
        <output aria-label="Saving" class={savingStatusWarning() ? 'warning' : ''}>
          {savingStatusText()}
        </output>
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
          <NewThing kind="New view" create={(name) => add.add_root(name, 'MobileView')} />
          <NewThing kind="New page" create={(name) => add.add_root(name, 'Page')} />
          <NewThing
            kind="New reusable element"
            create={(name) => add.add_reusable(name, !!root()?.root_is_mobile())}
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
                <Elements root={of} />
              </Show>
              <Show when={read('tab') === MainTab.WORKFLOW}>
                <Workflows root={of} />
              </Show>
            </>
          )}
        </Show>
        <Show when={read('tab') === MainTab.DATA}>
          <AsText name="Data types" json={appquery.app().json.child('user_types')} />
        </Show>
        <Show when={read('tab') === MainTab.SETTINGS}>
          <AsText
            name="Settings"
            json={appquery.app().json.child('settings').child('client_safe')}
          />
        </Show>
        <ul aria-label="Issues">
          <For each={issues()}>{({ message }) => <li>{message}</li>}</For>
        </ul>
      </aside>
      <Show when={read('tab') === MainTab.DESIGN && root()} keyed>
        {(of) => <Preview root={of} />}
      </Show>
    </>
  );
}

take_key();
setup();
set_data({ saving: 'Saving…', saved: 'Saved', timeout: 'Not saved yet', read_only: 'Read only' });
const data =
  globalThis.example_page_properties?.app_data ?? appData(window.location.origin, definition);
load_app(data, { is_edit_mode: () => true });
Object.assign(or_throw(), editor_host(data));
registerEditorRouter(editor_router);
globalThis.editor = editor_router;
registerNewTypeDialog(new_type_dialog(NewType));
// The runtime reads settings at any moment, also where nobody could wait for them.
void run_once(60, () => appquery.app().json.child('settings').raw()).then(() => {
  router().renderEditorRouter();
  render(() => <Editor />, document.body);
});
