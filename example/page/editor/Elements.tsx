/** @jsxImportSource solid-js */
import { For, Show } from 'solid-js';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import type { EditedElement } from '@/editor/host';
import type { Root } from '@/lang/elements/Root';
import * as add from './add.ts';
import { Choice } from './Choice.tsx';
import { can_paste, copy, cut, paste } from './clipboard.ts';
import { AsText, Panel } from './Panel.tsx';
import { go, read } from './place.ts';
import { placed } from './placed.ts';

/**
 * The selection is kept in the address, its ids joined by hyphens: `a-b` is read as `a` and `b`.
 * An address without the entry selects nothing.
 */
const selection = () => read('elements')?.split('-') ?? [];

/**
 * The list and the selection meet here: whatever is pressed goes into the address, and the marks,
 * the place for new elements and the panel below are all worked out from it again. One selected
 * element gets its own panel, none or several leave the panel of the root.
 */
export function Elements(props: { root: Root }) {
  const elements = createWatcher(placed, { inputs: [() => props.root], fallback: [] });
  const types = createWatcher(add.types_for, { inputs: [() => props.root], fallback: [] });
  /** On a page that is opened for the first time, the address still names elements of the last one. */
  const selected = () => elements().filter(({ id }) => selection().includes(id));
  // With `a` and `b` selected, pressing `b` leaves `[a]`, which is shorter, so `a` is written.
  // Pressing `c` leaves both, so `a-b-c` is written. Starting from `selected` drops ids that are
  // not of this root.
  const toggle = (id: string) => {
    const others = selected().flatMap((one) => (one.id === id ? [] : one.id));
    go({ elements: (others.length < selected().length ? others : [...others, id]).join('-') });
  };
  // Where new and pasted elements go: into the first selected one in the order of the list, not of
  // the presses. Without a selection, or when that one can't have children, it is the root.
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
          // Back to the caption, or choosing the same type twice in a row would be no change and
          // add nothing.
          currentTarget.value = '';
        }}
      >
        <option value="">New element…</option>
        <For each={types()}>{([type, display]) => <option value={type}>{display}</option>}</For>
      </select>
      <button type="button" disabled={!can_paste()} onClick={() => paste(props.root, parent())}>
        Paste
      </button>
      <Show
        when={only()}
        keyed
        fallback={<Panel element={props.root as unknown as EditedElement} />}
      >
        {({ element, id, name }) => (
          <>
            <Panel element={element as EditedElement} />
            <button type="button" onClick={() => copy(element as EditedElement)}>
              Copy
            </button>
            <button type="button" onClick={() => cut(element as EditedElement)}>
              Cut
            </button>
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
