/** @jsxImportSource solid-js */
import { For, Show } from 'solid-js';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import { selectWorkflowItem } from '@/editor/select_workflow_item';
import type { Root } from '@/lang/elements/Root';
import { Choice } from './Choice.tsx';
import { name_of_workflow } from './names.ts';
import { AsText } from './Panel.tsx';
import { read } from './place.ts';

/**
 * Which workflow is open stands in the address under `wf_item`. Pressing one goes through
 * `selectWorkflowItem`, and both the mark in the list and the text below follow from the address.
 */
export function Workflows(props: { root: Root }) {
  const events = createWatcher((of: Root) => [...of.events()], {
    inputs: [() => props.root],
    fallback: [],
  });
  // Names are watched apart from the events and looked up by id, so a new name reaches a row that
  // stays in place.
  const names = createWatcher(
    (of: Root) => new Map([...of.events()].map((event) => [event.id(), name_of_workflow(event)])),
    { inputs: [() => props.root], fallback: new Map<string | null, string>() },
  );
  // Undefined when the address names no workflow of this root, and then no text is shown.
  const chosen = () => events().find((event) => event.id() === read('wf_item'));
  return (
    <>
      <section aria-label="Workflows">
        <For each={events()}>
          {(event) => (
            <Choice
              id={event.id() ?? ''}
              name={names().get(event.id()) ?? ''}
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
