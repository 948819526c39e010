/*
 * Wraps the stored records of workflows in objects that the rest of the program can ask: a base
 * shared by events and actions, the event that starts a workflow, and its variants for elements
 * and for the server. An event loads the definition of its type when it is made, and leaves to it
 * what differs by type. Its actions are reached as a chain, from position 0 in the record and on
 * through next() until that gives null. Questions about the place of a workflow go the other way,
 * from an action to its event, then to the owner and its root. Some answers are held by run_cache.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { get_ktypes_from_call } from '@/external/values/get_ktypes_from_call';
import type { EventDefinition } from '@/lang/contracts/event';
import type { FieldNames, FieldsMetadata } from '@/lang/contracts/fields';
import type { KtypeObject, KtypePlugin } from '@/lang/contracts/ktype';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import type { Expression } from '@/lang/expressions/Expression';
import { keep_issues } from '@/lang/issues_list';
import { list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import {
  type EnhancedArray,
  enhance_array,
  filter_array,
  from_raw_array,
  HasID,
  type NodeFilter,
  new_element,
  new_event,
  new_expression,
  to_raw,
} from '@/lang/nodes';
import type { CustomParameter } from '@/lang/nodes/HasProperties';
import { create, new_workflow_item } from '@/lang/nodes/node_registry';
import { or_throw } from '@/lib';
import { base64 } from '@/u/client/buffer';
import { cache_methods, run_cache } from '@/u/shared/cached';
import { UnexpectedError } from '@/u/shared/errors';
import type { Action } from './Action';
import type { API } from './API';
import { missing_event } from './missing_event';
import { pretty_print } from './pretty_print';
import { event_find_expressions, find_my_expressions, getCommonFieldNames } from './workflow_utils';

/** What the events and actions of the app's workflows share. */
export abstract class WorkflowObject extends HasID {
  static override lang_constructor = 'WorkflowObject';
  static make_new = new_workflow_item;

  /** The event itself, or the one whose workflow the action is a part of. */
  abstract event(): GenericEvent;
  /**
   * Null ends the chain. GenericEvent collects its actions by following this, so an action must
   * not lead back to an earlier one.
   */
  abstract next(): Action | null;
  abstract is_action(): boolean;

  /**
   * Empty when the record has no type, so comparisons with a type's name simply fail.
   */
  override type(): string {
    return this.json.text('type') ?? '';
  }
  override field_names(): FieldNames {
    return getCommonFieldNames();
  }
  override get_changelog_type(): string {
    return this.is_api() ? 'Backend Workflow' : 'Workflow';
  }
  /** The page, view or reusable element, or the root of the backend workflows. */
  override root(): Root | API | null {
    return this.event().owner()?.root() ?? null;
  }
  /**
   * False also where no root is found, as for an event without an owner.
   */
  is_api(): boolean {
    return !!this.root()?.is_api();
  }
  is_api_event(): boolean {
    return false;
  }
  get_name(): string | null {
    const name = this.json.text('name');
    // The property of that name is the coupon's.
    if (name || this.type() === 'stripe-CreateCoupon') return name;
    // Reached for an empty stored name too, not only for a missing one.
    return this.get_static_property('name');
  }
  element_id(): string | null {
    return this.get_static_property('element_id');
  }
  my_element(): GenericElement | null {
    return or_throw().app().element(this.element_id());
  }
  /** In the node's own properties. */
  find_my_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    // The search runs on the raw record, and what it finds is then wrapped as expressions below
    // this node. GenericEvent's find_expressions works alike, but takes in the actions.
    const found = find_my_expressions(to_raw(this), filter);
    return from_raw_array(this.json, new_expression, found);
  }

  pretty_print(indent = '', outer = true): string {
    return pretty_print(this, indent, outer);
  }

  // For the editor.
  hide_property_editor_tabs(): boolean {
    return true;
  }
  next_recommended_actions(): never[] {
    return [];
  }

  static {
    cache_methods(WorkflowObject, run_cache, ['element_id']);
  }
}

/**
 * A return value as its readers need it: ktype_id already names the list type where the stored
 * field is a list, and optional is null where nothing is stored.
 */
interface ReturnField {
  return_id: string;
  display: string;
  ktype_id: string;
  optional: boolean | null;
}

/** Starts a workflow. What it waits for is told by the definition of its type. */
export class GenericEvent extends WorkflowObject {
  static override lang_constructor = 'GenericEvent';

  /**
   * Set for unknown types too, as missing_event steps in, so the methods below can ask it without
   * a check. Its single members may still be absent.
   */
  readonly E: EventDefinition;

  constructor(json: JSONNode) {
    super(json);
    const { load_plugin, plugin_prefixes } = or_throw();
    const type = this.type();
    // An empty type skips the lookup and goes straight to missing_event.
    this.E = (type && load_plugin(`${plugin_prefixes.event}${type}`, true)) || missing_event(type);
    // Without this, field_names() would quietly fall back to the common names, and the
    // definition's own fields would be left out.
    if (this.E.fields && !this.E.field_names) {
      throw new UnexpectedError(`missing field_names for ${type}`);
    }
    if (!this.is_api_event()) keep_issues(this, new_event);
  }

  /** Begins to wait for the event. What it gives ends that. */
  register(element_instance: ElementInstance): (() => void) | null | undefined {
    // Gives nothing when the definition has no register, so a caller must check before calling the
    // result.
    return this.E.register?.(this, element_instance);
  }
  override field_names(): FieldNames {
    return this.E.field_names ?? super.field_names();
  }
  override event(): this {
    return this;
  }
  override is_action(): boolean {
    return false;
  }
  condition(): Expression {
    return this.property('condition');
  }

  /** The first action. */
  override next(): Action | null {
    return action_at(this.json.child('actions'), 0);
  }
  private every_action(): EnhancedArray<Action> {
    const actions: Action[] = [];
    for (let action = this.next(); action; action = action.next()) actions.push(action);
    return enhance_array(actions);
  }
  /**
   * Without a filter the cached list itself is handed out. A caller that changed it could change
   * what later callers get.
   */
  actions(filter?: NodeFilter): EnhancedArray<Action> {
    return filter ? filter_array(filter, this.every_action()) : this.every_action();
  }
  /**
   * An event stands before its first action, so what follows it is the whole list.
   */
  all_next(filter?: NodeFilter): EnhancedArray<Action> {
    return this.actions(filter);
  }
  /** Those of the event, then those of its actions. */
  find_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    const found = event_find_expressions(to_raw(this), filter);
    return from_raw_array(this.json, new_expression, found);
  }

  /** The page, view or reusable element that has the workflow. */
  owner(): GenericElement | API | null {
    // Two steps up: the first leads to the collection that holds the workflows, the second to the
    // node that has it. Null if the record does not sit that deep.
    const json = this.json.parent()?.parent();
    return json ? new_element(json) : null;
  }
  /**
   * The element named by element_id comes first, and the owner stands in when there is none.
   */
  context_element(): GenericElement | API | null {
    return this.my_element() ?? this.owner();
  }

  isUserAction(): boolean {
    return !!this.E.isUserAction;
  }
  deferrable(): boolean {
    return !!this.E.deferrable;
  }

  returnFields(): ReturnField[] {
    return this.json
      .child('properties')
      .child('return_types')
      .children()
      .map((json) => {
        // A child without a raw value yields undefined fields instead of throwing.
        const { return_id, display, ktype_id, is_list, optional } = json.raw() ?? {};
        const id = is_list ? list_type(ktype_id) : ktype_id;
        return { return_id, display, ktype_id: id, optional: optional ?? null };
      });
  }
  /** Of what a custom workflow hands back. The id is made of the fields, in their stored order. */
  returnValueKtype(): KtypeObject {
    const fields = this.type() === 'CustomEvent' ? this.returnFields() : [];
    if (!fields.length) return ktypes.get('null');
    const caption = `${this.display()}'s return value`;
    const definition = Object.fromEntries(
      fields.map(({ return_id, display, ktype_id }) => [return_id, [display, ktype_id]]),
    );
    return ktypes.get(`struct.${base64(JSON.stringify({ caption, definition }))}`);
  }

  override is_equal_to(other: AuthorValue): boolean {
    // The type of the other is asked only after the base class has found the two equal.
    return super.is_equal_to(other) && other.type() === this.type();
  }
  override disable_rename(): boolean {
    return true;
  }
  override get_field_metadata(): FieldsMetadata | undefined {
    return this.E.get_field_metadata?.(this);
  }

  /**
   * A static block may reach the private every_action. The wrapped methods replace those on the
   * prototype, so the subclasses below inherit them, and the walk over the actions starts from the
   * cached next().
   */
  static {
    const { prototype } = GenericEvent;
    prototype.next = run_cache('next', prototype.next);
    prototype.every_action = run_cache('every_action', prototype.every_action);
  }
}

/** The run order follows the positions, and ends at the first gap. */
export function action_at(actions: JSONNode, position: number): Action | null {
  // Positions are stored as text keys. With 0, 1 and 3 in the record, asking for 2 gives null,
  // even though 3 exists.
  const json = actions.child(String(position));
  return json.exists() ? (new_workflow_item(json) as Action | null) : null;
}

/** Starts a workflow of a view or of a reusable element. */
export class Event extends GenericEvent {
  static override lang_constructor = 'Event';
}

/** Starts a workflow on the app's server. */
export class APIEventObject extends GenericEvent {
  static override lang_constructor = 'APIEventObject';

  override owner(): API {
    // One step up instead of two: the node that holds the server's workflows is itself the API.
    return create('API', this.json.parent() as JSONNode);
  }
  /**
   * The GenericEvent constructor calls this before a subclass could have set fields of its own, so
   * the answer must not depend on any.
   */
  override is_api_event(): boolean {
    return true;
  }
  is_exposed(): AuthorValue {
    return this.get_static_property('expose');
  }
  /**
   * Goes by the steps that the workflow contains, wherever they stand, and not by whether their
   * conditions would let them run.
   */
  creates_session(): boolean {
    return ['SignUp', 'LogIn'].some((type) => this.actions(type).length > 0);
  }
  return_data_actions(): EnhancedArray<Action> {
    return this.actions('APIReturnData');
  }
  /**
   * A stored ' My-Flow ' gives 'my-flow', or 'My-Flow' with keep_case. A name that is not set
   * gives undefined.
   */
  wf_name(keep_case = false): string | undefined {
    const name = (this.get_static_property('wf_name') as string | null)?.trim();
    return keep_case ? name : name?.toLowerCase();
  }

  /** Those that a caller hands over. */
  override get_custom_parameters(): Array<CustomParameter & { in_url?: boolean }> {
    if (this.type() !== 'APIEvent') return super.get_custom_parameters();
    // Both are needed: a trigger option of get counts only while the workflow is exposed.
    const is_get =
      this.get_static_property('trigger_option') === 'get' && !!this.get_static_property('expose');
    // A detected request is one parameter as a whole. With get, the stored list is used even if
    // auto is set, and its parameters are all marked as in the URL.
    if (this.get_static_property('parameter_def') === 'auto' && !is_get)
      return [this.whole_request()];
    const stored = this.json.child('properties').child('parameters').children();
    return stored.map((json, position) => {
      const { key, optional, value, is_list, in_url } = json.raw() ?? {};
      // A nameless parameter gets its position, counted from 0, so that two of them keep different
      // ids: the second in the list becomes '[Missing key: 1]'.
      const name = key || `[Missing key: ${position}]`;
      return {
        param_id: name,
        param_name: name,
        optional: optional ?? null,
        ktype_id: is_list ? list_type(value) : value,
        in_url: is_get || in_url,
      };
    });
  }
  /** The data types of a request are detected from an example of it. */
  private whole_request(): CustomParameter {
    const type = `api_wf_data.${this.id()}`;
    // Before an example has been detected nothing is stored, and the empty object then stands for
    // a request that is not a list.
    const { is_list } = JSON.parse(this.get_static_property('data_type') || '{}');
    return {
      param_id: '_wf_request_data',
      param_name: '_wf_request_data',
      optional: null,
      ktype_id: is_list === true ? list_type(type) : type,
    };
  }
  /** The data types of such a request, by name; made by the function. */
  get_ktype(make: typeof get_ktypes_from_call): Record<string, KtypePlugin> {
    // Only a detected request has types of its own. Listed parameters name existing ones.
    if (this.get_static_property('parameter_def') !== 'auto') return {};
    const { types } = JSON.parse(this.get_static_property('data_type') || '{}');
    const ktypes: Record<string, KtypePlugin> = {};
    const call = { data_type: 'api_event', types };
    // The function gives its result by filling the ktypes object, which here hides the imported
    // module of that name. The single call is entered under this event's id.
    make('', { calls: { [this.id() as string]: call } }, ktypes, '_wf_');
    for (const [name, ktype] of Object.entries(ktypes)) {
      // The prefix must match the one in whole_request: a type named by the event's id gets the
      // very id that the parameter there refers to.
      Object.assign(ktype, { name, full_name: `api_wf_data.${name}` });
    }
    return ktypes;
  }
}
