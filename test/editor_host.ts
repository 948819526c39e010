/** Stands in for the editor's page: it writes down what it is asked. */
import { check_issues } from '../example/page/editor/check_issues.ts';
import type { EditorLib, EditorSets } from '../src/editor/host.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import { GenericElement } from '../src/lang/elements/GenericElement.ts';
import { MakeKey } from '../src/u/shared/async/k_async.ts';
import type { Part } from './lib.ts';

/** An element is written down by its id. */
const shown = (value: AuthorValue): AuthorValue => {
  // Goes through lists and records as well: {element: node, to: 5} becomes the node's id under
  // `element`, and 5. Lists and records are copied, so what the model does to them later doesn't
  // change what was written down. Functions pass as they are.
  if (typeof value?.is_node === 'function') return value.id();
  if (Array.isArray(value)) return value.map(shown);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, shown(part)]));
};

type Asked = [name: string, ...given: AuthorValue[]];

/** Edits are written down, too, unless the model makes them. */
export function editor_host({ edits = true } = {}) {
  // One list for notes, questions and edits, so a test also sees the order in which they came.
  const asked: Asked[] = [];
  const page = { responsive_mode: 'off', locked: {} as Record<string, boolean> };

  /** A dialog ends at once with what it is told to make. */
  const note =
    (name: string, made?: string) =>
    (...given: AuthorValue[]): void => {
      // A function given last is the callback. It is taken off before the rest is written down,
      // and called before the note returns, with null for the error and then `made`: the dialog
      // for a new field answers `new_text`.
      const callback = typeof given.at(-1) === 'function' ? given.pop() : undefined;
      asked.push([name, ...given.map(shown)]);
      callback?.(null, made);
    };

  class Choices {
    readonly set: string;
    readonly given: AuthorValue[];
    constructor(set: string, given: AuthorValue[]) {
      [this.set, this.given] = [set, given];
    }
    contains() {
      return false;
    }
  }
  // Makes a class for each name of a set. Its instances only remember that name and what they were
  // constructed with, and contain nothing.
  const get_set = (name: keyof EditorSets) =>
    class extends Choices {
      constructor(...given: AuthorValue[]) {
        super(name, given);
      }
    };

  const lib: Part<EditorLib> = {
    apptests: { check_issues },
    property_editor: { select_tab: note('select_tab') },
    design_tab: {
      allow_issue_indexer_runs: () => true,
      is_state_shown: () => true,
      is_active: () => true,
      get_responsive_version: () => 1,
      // Reads the page at each call, so a test can change the mode after the host is made. The
      // locked elements are likewise the same object as `page.locked`.
      responsive_mode_box: () => page.responsive_mode,
      current_editor_canvas: () => ({
        select: note('canvas.select'),
        set_locked: note('canvas.set_locked'),
      }),
      elements_tree: { select: note('elements_tree.select') },
      keep_showing: note('keep_showing'),
      open_elements_tree: note('open_elements_tree'),
      clear_selection: note('clear_selection'),
      select_to_edit: note('select_to_edit'),
      set_edited_element: note('set_edited_element'),
      show_new_field_dialog: note('show_new_field_dialog', 'new_text'),
      show_new_state_dialog: note('show_new_state_dialog', 'custom.new_'),
      show_delete_state_dialog: note('show_delete_state_dialog'),
      show_replace_type_panel: note('show_replace_type_panel'),
    },
    undostack: {
      WRITE: 'write',
      get_write_mode: () => 'write',
      make_pending_key: () => MakeKey(null, 'pending'),
      commit: note('commit'),
      commit_merge: note('commit_merge'),
      execute: note('execute'),
    },
    appchange: { gen_name: (_parent, type) => `New ${type}` },
    design_canvas: { locked_elements: page.locked },
    sets: {
      get_set: get_set as AuthorValue,
      Option: class {
        readonly display: string;
        readonly value: string;
        constructor(display: string, value: string) {
          [this.display, this.value] = [display, value];
        }
      } as AuthorValue,
    },
    // The answer is yes, given before `ask` returns, so what depends on it has happened when the
    // caller goes on.
    ask(question, on_yes) {
      asked.push(['ask', question]);
      on_yes();
    },
    switch_to_reusable: note('switch_to_reusable'),
    show_plugin_keys: note('show_plugin_keys'),
    show_privacy_role: note('show_privacy_role'),
  };

  // Elements of a running app can't be changed.
  const edit = (name: string) =>
    function (this: GenericElement, ...given: AuthorValue[]) {
      // Unlike a note, an edit has the element's id right after its name, and what was given stays
      // as it is, nodes included. It has to be a `function`, since `this` is the element.
      asked.push([name, this.id(), ...given]);
    };
  // Changes the prototype, so it reaches elements that were made before, too. With `edits` false
  // the model's own methods stay in place and do the work.
  if (edits) {
    Object.assign(GenericElement.prototype, {
      set_property: edit('set_property'),
      commit: edit('commit'),
      delete: edit('delete'),
    });
  }

  /** What was asked since the last call. */
  const told = () => asked.splice(0);
  // Empties the list in place, because the notes and edits go on writing to this same array.
  return { lib: lib as AuthorValue, page, told };
}
