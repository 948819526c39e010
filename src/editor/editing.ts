/*
 * Importing this module extends the prototypes of GenericElement, Action and ApplicationVersion
 * with the methods that an editor needs to create, move and delete parts of an app. Changes to
 * elements and pages are written straight into the JSON tree, while the deletion of an action is
 * run as a command on the editor's undo stack, the same stack that the commits of elements and of
 * the app reach. The methods are attached as a side effect at the end of the module, so they exist
 * only once it has been imported.
 */
import {
  LATEST_ELEMENT_VERSION,
  LATEST_RESPONSIVE_VERSION,
  NEW_MOBILE_VIEW_DEFAULTS,
  NEW_PAGE_DEFAULTS,
} from '@/constants/elements';
import { add_editor_half as add_actions } from '@/core/core_actions/editor_half';
import { deleteTabItem } from '@/core/core_elements/shared/tab_bar_utils';
import { add_editor_half as add_events } from '@/core/core_events/editor_half';
import { ApplicationVersion } from '@/lang/app/ApplicationVersion';
import { appquery } from '@/lang/appquery';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import {
  GenericElement,
  SOFT_DELETED_ELEMENTS as SOFT_DELETED,
} from '@/lang/elements/GenericElement';
import { once_loaded } from '@/lang/mobile_views/once_loaded';
import { has_type, new_element } from '@/lang/nodes';
import { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { edit_mode_only } from '@/u/shared/run_environment';
import {
  type Deletion,
  type EditedAction,
  type EditedApp,
  type EditedElement,
  editor_lib,
} from './host';
import './solid_roots';

// Runs after the imports are evaluated but before a prototype is changed.
edit_mode_only();

/*
 * Gives the app's model what only an author does with it. Undoing and redoing, dialogs and the canvas are
 * the editor's page.
 */

type Members<T, Base> = Omit<T, keyof Base>;

/** The tree of a definition that is edited. */
type EditedJSON = JSONNode & { uid(): string };

/** An intent alone is entered in the changelog, too. */
const reason = ({ user_action, disable_changelog }: Deletion) =>
  disable_changelog ? { intent: { name: user_action } } : { name: user_action };

/** Written to its new place first: a connection that breaks in between loses nothing. */
function move(element: GenericElement, place: 'elements' | typeof SOFT_DELETED): void {
  const { json } = element;
  // A node sits at holder, collection, name, so two steps up lead to what holds it. Without a
  // holder, or when the node is already in the wanted collection, nothing happens, so a repeated
  // soft_delete or restore changes nothing.
  const holder = json.parent()?.parent();
  if (!holder || json.parent()?.name() === place) return;
  // The first callback reads the whole subtree, so that it is there before the copy is made. With
  // a part still absent, the copy would lack it and the clearing would lose it.
  once_loaded(
    () => json.raw(),
    () => {
      holder.child(place).child(json.name()).set(json.raw());
      json.set(null);
    },
  );
}

const with_all_in = (element: GenericElement): GenericElement[] => [
  element,
  ...element.elements().to_array().flatMap(with_all_in),
];

/** Workflows that only the element, or what it holds, would start. Those of a page are its own. */
export function answering(element: EditedElement): GenericEvent[] {
  const root = element.root();
  if (!root || root.id() === element.id()) return [];
  // Descendants count too: for a group that holds a button, a workflow whose element_id is the
  // button's is found as well.
  const ids = new Set(with_all_in(element).map((one) => one.id()));
  return [...root.events()].filter((event) => ids.has(event.get_static_property('element_id')));
}

const of_element: Members<EditedElement, GenericElement> & ThisType<EditedElement> = {
  commit() {
    editor_lib().undostack.commit();
  },
  delete(options = { user_action: 'Delete element' }) {
    // A node directly under mobile_views is a whole view, whose tab has to go with it. For other
    // elements this stays null and the tab bar is left alone.
    const view_id = this.json.parent()?.name() === 'mobile_views' ? this.id() : null;
    let workflows: GenericEvent[] = [];
    once_loaded(
      () => {
        // Collected while the tree is still whole: once the element is cleared, the ids of what it
        // held could no longer be gathered.
        workflows = answering(this);
      },
      () => {
        for (const node of [this, ...workflows]) node.json.set(null, reason(options));
        if (view_id) deleteTabItem(view_id);
      },
    );
  },
  new_child_element(id, record) {
    const json = this.json.child('elements').child(id);
    // The id stands after the spread, so an id inside the record can't differ from the key under
    // which the node is stored.
    json.set({ ...record, id });
    return new_element(json) as EditedElement;
  },
  find_in_editor_raw() {
    editor_lib().design_tab.select_to_edit(this.id() ?? '');
  },
  soft_delete() {
    move(this, SOFT_DELETED);
  },
  restore() {
    move(this, 'elements');
  },
  soft_deleted() {
    return this.json.parent()?.name() === SOFT_DELETED;
  },
  soft_deleted_elements() {
    const stored = this.json.child(SOFT_DELETED).children();
    const whole = stored.filter(has_type);
    return whole.map((json) => new_element(json) as EditedElement);
  },
};

const of_action: Members<EditedAction, Action> & ThisType<EditedAction> = {
  delete({ user_action, parent_user_action, parent_id } = {}) {
    if (!this.exists()) return;
    // The command carries the raw data and the id of the action before it, which is undefined for
    // the first one. The parent_id within intent_details is another value, handed through from the
    // caller.
    editor_lib().undostack.execute('RemoveAction', {
      parent_id: this.previous()?.id(),
      id: this.id(),
      data: this.raw(),
      intent_details: {
        user_interaction: 'Direct Action Delete',
        user_action,
        parent_user_action,
        parent_id,
      },
    });
  },
};

/** "DEFAULT_WIDTH" is the property "default_width". */
const to_properties = (defaults: Record<string, AuthorValue>) =>
  Object.fromEntries(Object.entries(defaults).map(([name, value]) => [name.toLowerCase(), value]));

/**
 * Taken out because to_properties would otherwise turn it into a property of each new page.
 */
const { RESPONSIVE_VERSION_WHEN_NOT_DEFINED: _, ...page_defaults } = NEW_PAGE_DEFAULTS;

const of_app: Members<EditedApp, ApplicationVersion> & ThisType<EditedApp> = {
  uid() {
    return (this.json as EditedJSON).uid();
  },
  set_setting(is_public, name, value) {
    const place = is_public ? 'settings.client_safe' : 'settings.secure';
    this.json.child_by_path(`${place}.${name}`).set(value);
  },
  commit(options) {
    this.get_undostack().commit(options);
  },
  commit_merge() {
    this.get_undostack().commit_merge();
  },
  get_undostack() {
    return editor_lib().undostack;
  },
  new_page(name, { type = 'Page' } = {}) {
    const id = this.uid();
    const is_mobile_view = type === 'MobileView';
    const defaults = is_mobile_view ? NEW_MOBILE_VIEW_DEFAULTS : page_defaults;
    const place = this.json.child(is_mobile_view ? 'mobile_views' : 'pages');
    // A mobile view is stored with type 'Page' too; its collection and the is_mobile_view flag
    // tell it apart, and an ordinary page doesn't get that key at all. Both versions follow the
    // defaults and so win over them.
    place.child(id).set({
      id,
      name,
      type: 'Page',
      ...(is_mobile_view && { is_mobile_view }),
      properties: {
        ...to_properties(defaults),
        responsive_version: LATEST_RESPONSIVE_VERSION,
        element_version: LATEST_ELEMENT_VERSION,
      },
    });
    return id;
  },
  new_global_element(type, record) {
    const id = this.uid();
    this.json
      .child('global_elements')
      .child(id)
      .set({ ...record, id, type });
    return id;
  },
};

Object.assign(GenericElement.prototype, of_element, {
  is_on_edit_mode(this: GenericElement, state: AuthorValue) {
    return editor_lib().design_tab.is_state_shown(this, state);
  },
});
Object.assign(Action.prototype, of_action);
Object.assign(ApplicationVersion.prototype, of_app);
add_actions();
add_events();
// Comes after the assignments, when the prototype already carries the methods of of_app.
appquery.add_methods(ApplicationVersion);
