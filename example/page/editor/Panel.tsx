/** @jsxImportSource solid-js */
import is_equal from 'fast-deep-equal';
import {
  createEffect,
  createMemo,
  createSignal,
  For,
  type JSX,
  Match,
  on,
  Show,
  Switch,
} from 'solid-js';
import { evaluate_condition } from '@/client/debugger/evaluate_condition';
import { EditorType } from '@/constants/editor_types';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import type { EditedElement } from '@/editor/host';
import type { DropdownItem, EditorField } from '@/lang/contracts/fields';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { merged_steps, STEPS } from '@/lang/editor_json/workflow_steps';
import { own } from '@/u/shared/k_object';
import { choices_of } from './sets.ts';

/** What types show, for which they have no rows of their own. */
const CONTENT = ['text', 'title', 'label', 'placeholder', 'choices', 'source', 'url', 'html'];

/**
 * Adds a plain text row for each content field that the type knows and no row of its own covers.
 * With the fields `text` and `url` and a row for `url`, only `text` is added.
 */
const content_rows = ({ E }: EditedElement, rows: readonly EditorField[]): EditorField[] =>
  CONTENT.filter((name) => own(E.field_names, name) && !rows.some((row) => row.name === name)).map(
    (name) => ({ name, caption: name, editor: EditorType.ShortText }),
  );

/**
 * A field together with what it showed when the rows were last worked out. Writing goes through
 * the element, not through this copy.
 */
interface Row extends EditorField {
  value: AuthorValue;
  choices: readonly DropdownItem[];
}

/**
 * Content rows come first, and rows whose condition fails are left out. A `default` that is
 * neither null nor undefined goes before the stored property.
 */
function rows_of(element: EditedElement): Row[] {
  const rows = element.fields();
  return [...content_rows(element, rows), ...rows]
    .filter(({ condition }) => evaluate_condition(condition, element))
    .map((row) => ({
      ...row,
      value: row.default ?? element.get_static_property(row.name),
      choices: choices_of(row),
    }));
}

/** A text stands for itself, an expression is written as it is stored. */
const to_text = (value: AuthorValue) =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '');
/**
 * The way back from `to_text`: `{"a":1}` becomes an object, an emptied field becomes null, and
 * other texts stay as they are.
 */
function from_text(text: string): AuthorValue {
  try {
    return text.startsWith('{') ? JSON.parse(text) : text || null;
  } catch {
    // An opening brace alone makes no expression: `{abc` can't be parsed and is kept as text.
    return text;
  }
}

const caption_of = (row: Row) => row.caption ?? row.name;

type TextNode = HTMLInputElement | HTMLTextAreaElement;

/**
 * Shows what is stored, whoever has changed it, but for what the author is typing. `save` is also told
 * the text that he began with, and gives whether the new one can be stored: else it waits for him.
 */
export const typed =
  (stored: () => string, save: (text: string, began_with: string) => boolean) =>
  (node: TextNode): void => {
    // Undefined as long as nobody is typing. An empty text is a beginning like any other, so this
    // has to be compared with undefined and not tested for truth.
    let began_with: string | undefined;
    let is_refused = false;
    // A memo passes on only a text that differs, so the node isn't written to when something else
    // about the row changes.
    const text = createMemo(stored);
    const show = () => {
      if (began_with === undefined) node.value = text();
    };
    // The first run fills the node, later ones follow the store. While somebody types, `show` does
    // nothing.
    createEffect(on(text, show));
    node.addEventListener('input', () => {
      // Only the first keystroke sets it. Later ones must not, or changes by others in the
      // meantime would count as what the author began with.
      began_with ??= text();
    });
    node.addEventListener('change', () => {
      is_refused = !save(node.value, began_with ?? text());
      // After a refusal the beginning is kept: the store can't overwrite the text, and the next
      // attempt is compared with the same start.
      if (!is_refused) began_with = undefined;
    });
    node.addEventListener('blur', () => {
      // `change` comes before `blur`, so an accepted text has already cleared the beginning, and a
      // refused one stays. What remains is typing that was taken back, for which no `change`
      // comes: the node then catches up with the store.
      if (is_refused || began_with === undefined) return;
      began_with = undefined;
      show();
    });
  };

/**
 * Check boxes write true or false, an empty choice in a dropdown writes null, and every other
 * editor gets the text field, which goes through `from_text`.
 */
function Control(props: { row: Row; write(value: AuthorValue): void }): JSX.Element {
  const is = (...kinds: EditorField['editor'][]) => kinds.includes(props.row.editor);
  return (
    <Switch
      fallback={
        <input
          aria-label={caption_of(props.row)}
          ref={typed(
            () => to_text(props.row.value),
            (text) => {
              props.write(from_text(text));
              // `from_text` finds a value for whatever is typed, so nothing is refused here.
              return true;
            },
          )}
        />
      }
    >
      <Match when={is(EditorType.CheckBox)}>
        <input
          type="checkbox"
          aria-label={caption_of(props.row)}
          checked={!!props.row.value}
          onChange={(event) => props.write(event.currentTarget.checked)}
        />
      </Match>
      <Match when={is(EditorType.Dropdown)}>
        <select
          aria-label={caption_of(props.row)}
          onChange={(event) => props.write(event.currentTarget.value || null)}
        >
          <option value="" />
          <For each={props.row.choices}>
            {({ value, display }) => (
              <option value={value} selected={value === props.row.value}>
                {display}
              </option>
            )}
          </For>
        </select>
      </Match>
    </Switch>
  );
}

/** A row stays while its element is edited, also by others: somebody may be typing there. */
function by_name(rows: readonly Row[]): Map<string, Row> {
  const named = new Map<string, Row>();
  for (const row of rows) {
    let name = row.name;
    // Names are keys here, so a repeated one is marked: three rows called `text` become `text`,
    // `text'` and `text''`. The row keeps its real name, which is what `write` uses.
    while (named.has(name)) name += "'";
    named.set(name, row);
  }
  return named;
}

/** The panel of an element, as far as its rows are simple. */
export function Panel(props: { element: EditedElement }): JSX.Element {
  const all = createWatcher(rows_of, { inputs: [() => props.element], fallback: [] });
  const rows = createMemo(() => by_name(all()));
  // `For` tells its items apart by value here: an equal name keeps its controls, though the row
  // objects are new each time.
  const names = createMemo(() => [...rows().keys()]);
  // A `change_cb` takes the place of storing the property, while `on_change` comes on top of
  // either. The commit is last, so that it covers what both have done.
  const write = (row: Row, value: AuthorValue) => {
    if (row.change_cb) row.change_cb(value);
    else props.element.set_property(row.name, value);
    row.on_change?.(value);
    props.element.commit();
  };
  return (
    <section aria-label="Panel">
      <For each={names()}>
        {(name) => {
          // When a row goes, this can run before `For` has removed its controls. The last row
          // stands in until then, as the controls read its caption and editor.
          const row = createMemo<Row>((last) => rows().get(name) ?? last, rows().get(name) as Row);
          return (
            <Switch
              fallback={
                <p>
                  {caption_of(row())} <Control row={row()} write={(value) => write(row(), value)} />
                </p>
              }
            >
              <Match when={row().editor === EditorType.Button}>
                <button type="button" onClick={() => row().click_cb?.()}>
                  {row().button_caption}
                </button>
              </Match>
              <Match when={row().editor === EditorType.Label}>
                <p>{row().label_text}</p>
              </Match>
            </Switch>
          );
        }}
      </For>
    </section>
  );
}

type Data = Record<string, AuthorValue>;

/**
 * Arrays don't count: they are replaced as a whole, not place by place.
 */
const is_data = (value: AuthorValue): value is Data =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Edits only the places that differ: a colleague may be at work on those beside them. */
function write_changes(json: JSONNode, before: AuthorValue, after: AuthorValue): void {
  if (is_equal(before, after)) return;
  if (json.name() === STEPS) {
    // Steps are merged with what is stored now, which may differ from what the author began with.
    json.set(merged_steps(before, after, json.raw()));
    return;
  }
  if (!is_data(before) || !is_data(after)) {
    json.set(after);
    return;
  }
  // Keys of both sides are visited, so that removed ones are found too. From `{a:1,b:2}` to
  // `{a:1,c:3}`, `a` is left alone, `b` is set to null and `c` to 3.
  for (const key of Object.keys({ ...before, ...after })) {
    write_changes(json.child(key), before[key] ?? null, after[key] ?? null);
  }
}

/** Whatever has no panel here can be written down. */
export function AsText(props: { name: string; json: JSONNode }): JSX.Element {
  // For undefined `JSON.stringify` gives undefined and no text, hence the empty one.
  const stored = createWatcher((json: JSONNode) => JSON.stringify(json.raw(), null, 1) ?? '', {
    inputs: [() => props.json],
    fallback: '',
  });
  const [problem, set_problem] = createSignal('');
  // Both texts are parsed before anything is written, so a typing error changes nothing. An
  // emptied text counts as `{}`, which sets each key that was there to null.
  const save = (text: string, began_with: string) => {
    try {
      // Where there is nothing, others may be adding something, too.
      const [before, after] = [began_with, text].map((one) => JSON.parse(one || 'null') ?? {});
      write_changes(props.json, before, after);
      set_problem('');
      return true;
    } catch (error) {
      set_problem(String(error));
      // Tells `typed` to leave the text where it is, so that it can be mended.
      return false;
    }
  };
  return (
    <details>
      <summary>{props.name} as text</summary>
      <textarea aria-label={`${props.name} as text`} rows={12} ref={typed(stored, save)} />
      <Show when={problem()}>
        <p role="alert">{problem()}</p>
      </Show>
    </details>
  );
}
