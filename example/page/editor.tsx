/** @jsxImportSource solid-js */
import './settings.ts';
import { createSignal, For, Show } from 'solid-js';
import { render } from 'solid-js/web';
import { currentRoot } from '@/editor/current_root';
import { customTypeAccelerator, registerNewTypeDialog } from '@/editor/dropdown_sets';
import * as editor_router from '@/editor/editor_router';
import { MainTab } from '@/editor/main_tab';
import { type NewTypeDialogProps, new_type_dialog } from '@/editor/new_type_dialog';
import { registerEditorRouter, router } from '@/editor/router';
import { selectWorkflowItem } from '@/editor/select_workflow_item';
import { appquery } from '@/lang/appquery';
import { load_app, setup } from '@/web/index';
import { appData } from '../app/index.ts';

declare global {
  /** For a look from outside: browser tests and the console. */
  var editor: typeof editor_router | undefined;
}

/* Stands in for the editor: lists what the app has, and shows where in it the author is. */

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

const elements = () => appquery.element(currentRoot()?.id())?.elements().to_array() ?? [];

/** On a page that is opened for the first time, the address still names elements of the last one. */
const selected = () => {
  const ids = read('elements')?.split('-') ?? [];
  return ids.filter((id) => elements().some((element) => element.id() === id));
};

function toggle(id: string): void {
  const others = selected().filter((one) => one !== id);
  go({ elements: (selected().includes(id) ? others : [...others, id]).join('-') });
}

function NewType(props: NewTypeDialogProps) {
  const [name, set_name] = createSignal('');
  const create = () => {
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
      <output>{made()}</output>
    </>
  );
}

const Editor = () => (
  <>
    <NewTypeButton />
    <nav aria-label="Pages">
      <For each={[...appquery.pages(), ...appquery.custom_definitions()]}>
        {(root) => (
          <Choice
            name={root.name() ?? ''}
            isChosen={currentRoot()?.id() === root.id()}
            choose={() => go({ name: root.name() })}
          />
        )}
      </For>
    </nav>
    <nav aria-label="Tabs">
      <For each={Object.values(MainTab)}>
        {(tab) => <Choice name={tab} isChosen={read('tab') === tab} choose={() => open_tab(tab)} />}
      </For>
    </nav>
    <Show when={read('tab') === MainTab.DESIGN}>
      <section aria-label="Elements">
        <For each={elements()}>
          {(element) => (
            <Choice
              name={element.get_name()}
              isChosen={selected().includes(element.id() ?? '')}
              choose={() => toggle(element.id() ?? '')}
            />
          )}
        </For>
      </section>
    </Show>
    <Show when={read('tab') === MainTab.WORKFLOW}>
      <section aria-label="Workflows">
        <For each={[...(currentRoot()?.events() ?? [])]}>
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
    </Show>
  </>
);

setup();
const host = { is_edit_mode: () => true, design_tab: {} };
load_app(globalThis.example_page_properties?.app_data ?? appData(window.location.origin), host);
registerEditorRouter(editor_router);
globalThis.editor = editor_router;
registerNewTypeDialog(new_type_dialog(NewType));
router().renderEditorRouter();
render(() => <Editor />, document.body);
