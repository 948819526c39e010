/*
 * Holds the last element that was copied, with the workflows it starts, in one signal. Copying
 * fills the signal, cutting fills it and then deletes the element, and pasting writes the element
 * under a parent and its workflows under the root. A paste leaves the signal as it is, so the same
 * thing can be pasted again.
 */
import { createSignal } from 'solid-js';
import { answering } from '@/editor/editing';
import type { EditedElement } from '@/editor/host';
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import type { Root } from '@/lang/elements/Root';
import { alert } from '@/platform/alert';
import { is_record } from '@/u/shared/k_object';
import { can_hold, edited_app, make, next_place } from './add.ts';

/* What an author takes along from one page to another: an element, and the workflows that it starts. */

interface Taken {
  element: AuthorValue;
  workflows: AuthorValue[];
}
const [taken, take] = createSignal<Taken>();

export const can_paste = () => !!taken();

export const copy = (element: EditedElement, then = () => {}): void =>
  make(() => {
    take({
      element: element.raw(),
      workflows: answering(element).map((event) => event.raw()),
    });
    then();
  });

export const cut = (element: EditedElement): void =>
  copy(element, () => {
    // Runs after the raw values have been taken: once the element is deleted, there would be
    // nothing left to read.
    element.delete();
    element.commit();
  });

export const paste = (root: Root, parent: EditedElement): void =>
  make(() => {
    const known = taken();
    if (!known) return;
    if (!can_hold(root, known.element)) {
      alert(`${known.element.default_name} has no place on ${root.name()}`);
      return;
    }
    // Ids are checked at each paste and not when copying. After a cut the first paste finds them
    // free and keeps them; a second one finds them in use and gets new ones.
    const { element, workflows } = with_free_ids(known);
    const properties = { ...element.properties, order: next_place(parent) };
    parent.new_child_element(element.id, { ...element, properties });
    for (const event of workflows) root.json.child('workflows').child(event.id).set(event);
  });

/** What was cut keeps its ids, so that others still find it. Of what is still there a copy has new ones. */
function with_free_ids(given: Taken): Taken {
  const ids = new Map<AuthorValue, string>();
  const find = (value: AuthorValue): void => {
    if (!is_record(value)) return;
    const { id, type } = value as Record<string, AuthorValue>;
    if (type && appquery.by_id(id)?.exists()) ids.set(id, edited_app().uid());
    Object.values(value).forEach(find);
  };
  // All ids are gathered before any is replaced, so that a reference is renewed even if it stands
  // before the element it names.
  find(given);
  const renew = (value: AuthorValue): AuthorValue => {
    if (Array.isArray(value)) return value.map(renew);
    // Only a value that is an id as a whole is replaced, which keeps workflows pointing at the
    // pasted element; a text that merely contains one stays.
    if (!is_record(value)) return ids.get(value) ?? value;
    return Object.fromEntries(
      Object.entries(value).map(([key, member]) => [ids.get(key) ?? key, renew(member)]),
    );
  };
  return renew(given);
}
