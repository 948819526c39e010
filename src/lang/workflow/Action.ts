/*
 * Represents one step of a workflow and hands most questions about it to the definition loaded for
 * its type. To run a step, run waits for the properties, run_with decides whether the step still
 * applies, and the definition does the work; the callback is passed along so that the workflow can
 * go on. Neighbouring steps are found by the number under which each is stored. What a step needs
 * also takes in the custom workflow it triggers, followed through further triggers with a shared
 * set of those already asked.
 */
import { DETECT_FIELD_NAMES } from '@/constants/lang';
import type { ActionCallback, ActionDefinition } from '@/lang/contracts/action';
import type { EvalContext } from '@/lang/contracts/context';
import type { FieldNames, FieldsMetadata } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Expression } from '@/lang/expressions/Expression';
import * as ktypes from '@/lang/ktypes';
import { type EnhancedArray, filter_array, type NodeFilter, new_event } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { traceSpan } from '@/monitoring/apm';
import type { PromiseClass } from '@/u/shared/async/k_async';
import { cache_methods, run_cache } from '@/u/shared/cached';
import { UnexpectedError } from '@/u/shared/errors';
import type { API } from './API';
import { action_at, type GenericEvent, WorkflowObject } from './WorkflowObject';

/** What an action may need for the whole of its workflow. */
export type Need = 'server' | 'cookies' | 'account' | 'stream';

/** Custom workflows that were asked already, by the event's id. */
type Seen = Set<string | null>;

/** One step of a workflow. What it does is told by the definition of its type. */
export class Action extends WorkflowObject {
  static override lang_constructor = 'Action';

  /**
   * Never empty: a type that can't be loaded gets the definition made by missing_action, so the
   * methods here needn't check for it.
   */
  readonly A: ActionDefinition;
  private readonly _field_names: FieldNames;

  constructor(json: JSONNode) {
    super(json);
    const { load_plugin, plugin_prefixes } = or_throw();
    const type = this.type();
    // An empty type skips the loader and is treated like one that isn't found.
    const found = type && load_plugin(`${plugin_prefixes.action}${type}`, true);
    this.A = found || missing_action(type);
    const { field_names } = this.A;
    if (!field_names) throw new UnexpectedError(`Missing field names for ${type}`);
    // This writes into the definition, which other actions of the type may share; ??= keeps a
    // condition that is already described, so repeating it is harmless. Names of {} become {
    // condition: { optional: true } }. The DETECT_FIELD_NAMES marker is left untouched.
    if (field_names !== DETECT_FIELD_NAMES) field_names.condition ??= { optional: true };
    this._field_names = field_names;
  }

  override is_action(): boolean {
    return true;
  }
  override field_names(): FieldNames {
    return this._field_names;
  }
  override display(options?: AuthorValue): string {
    // An empty name or display falls through to the next choice, ending with the bare type.
    return this.get_name() || this.A.display?.(this, options) || this.type();
  }

  // Its place in the workflow.

  override event(): GenericEvent {
    // Two levels up: the first parent is the list of actions, the second the event that holds it.
    return new_event(this.json.parent()?.parent()) as GenericEvent;
  }
  context_element(): GenericElement | API | null {
    return this.event().context_element();
  }
  /**
   * Steps are stored under numeric keys, so the one under '2' has position 2 and its next is
   * looked up at 3. Moving along the workflow relies on these keys having no gaps.
   */
  private position(): number {
    return Number.parseInt(this.json.name(), 10);
  }
  private at(position: number): Action | null {
    const actions = this.json.parent();
    return actions ? action_at(actions, position) : null;
  }
  override next(): Action | null {
    return this.at(this.position() + 1);
  }
  /**
   * Gives the place after this step without checking whether an action is stored there; next() is
   * the one that tells.
   */
  get_next_json(): JSONNode | undefined {
    return this.json.parent()?.child(String(this.position() + 1));
  }
  previous(): GenericEvent | Action | null {
    const position = this.position();
    // Before the first step comes the event itself, so callers have to expect either kind.
    return position === 0 ? this.event() : this.at(position - 1);
  }
  all_next(filter?: NodeFilter): EnhancedArray<Action> {
    const actions: Action[] = [];
    // Begins after this action, which is not part of the result, and ends at the first position
    // without one.
    for (let action = this.next(); action; action = action.next()) actions.push(action);
    return filter_array(filter, actions);
  }

  // What it needs.

  requires_server(seen: Seen = new Set()): boolean {
    const { requires_server, server_method } = this.A;
    // When the definition brings a function, its answer is final: neither server_method nor a
    // triggered workflow is looked at.
    if (typeof requires_server === 'function') return requires_server();
    return !!server_method || this.triggered_requires('server', seen);
  }
  requires_cookies(seen: Seen = new Set()): boolean {
    return !!this.A.requires_cookies || this.triggered_requires('cookies', seen);
  }
  requires_account(seen: Seen = new Set()): boolean {
    return !!this.A.requires_account || this.triggered_requires('account', seen);
  }
  requires_stream(seen: Seen = new Set()): boolean {
    return !!this.A.call?.is_stream || this.triggered_requires('stream', seen);
  }
  /** What the actions of a custom workflow need, its trigger needs. Two may trigger each other. */
  private triggered_requires(need: Need, seen: Seen): boolean {
    if (!this.is_custom_event_trigger()) return false;
    const event = this.get_custom_event();
    // A workflow already asked counts as needing nothing more. If A triggers B and B triggers A,
    // the second visit to A answers false and the search ends; any need of A's other steps is
    // still found by the first visit.
    if (!event?.exists() || seen.has(event.id())) return false;
    // Has to come before its actions are asked, or two workflows that trigger each other would
    // recurse without end.
    seen.add(event.id());
    // The method's name is put together from the need, so the requires_ methods and the members of
    // Need must be renamed together. Passing on the same set is what stops the loops.
    return event.actions().some((action) => action[`requires_${need}`](seen));
  }
  needs_clientside_properties(): boolean {
    return !!(this.A.run || this.A.data_to_refresh);
  }
  can_fall_back_to_server(): boolean {
    return !!this.A.fall_back_to_server;
  }
  /**
   * Being able to fall back is not enough; the step must also need the server, itself or through
   * what it triggers.
   */
  does_fall_back_to_server(): boolean {
    return this.can_fall_back_to_server() && this.requires_server();
  }
  /** What it reads only the server knows for sure. */
  asks_server(): boolean {
    // Looks only at expressions within this action, not at those of a custom workflow that it
    // triggers.
    return ['Search', 'GetDataFromAPI'].some((type) => this.find_expressions(type).length > 0);
  }

  is_custom_event_trigger(): boolean {
    return ['TriggerCustomEvent', 'TriggerCustomEventFromReusable'].includes(this.type());
  }
  get_custom_event(): GenericEvent | null {
    return or_throw().app().event(this.get_static_property('custom_event'));
  }

  // Running it.

  override preprocess_properties(properties: AuthorValue, context: EvalContext): AuthorValue {
    // Bound because it is called apart from the definition and would otherwise lose its `this`.
    const preprocess = this.A.preprocess_properties?.bind(this.A);
    if (!preprocess) return properties;
    const attributes = { 'workflow.action.id': this.id(), 'workflow.action.type': this.type() };
    return traceSpan('preprocess action properties', attributes, () =>
      preprocess(properties, this, context),
    );
  }

  run(
    context: WorkflowRunContext,
    properties: PromiseClass<AuthorValue>,
    callback: ActionCallback,
  ): void {
    // Without a client part the workflow goes on at once, and the properties are not waited for.
    if (!this.A.run) {
      callback();
      return;
    }
    // When the properties fail, an action that falls back to the server asks for its outcome
    // there; for others the error goes to the callback. An error thrown later, by the action's own
    // run, doesn't take this way.
    properties.callback((error, given) => {
      if (error == null) this.run_with(given, context, callback);
      else if (this.does_fall_back_to_server()) context.get_server_outcome(this, callback);
      else callback(error);
    });
  }
  private run_with(
    properties: AuthorValue,
    context: WorkflowRunContext,
    callback: ActionCallback,
  ): void {
    // A context older than the current page's means that the page has been left: with 3 against a
    // current 4 the step is skipped. A context without an id counts as 0.
    const is_left = (context.page_context_id ?? 0) < or_throw().workflow.page_context_id;
    // A skipped step calls back without an error, so the workflow isn't stopped by it. Definitions
    // that handle the condition themselves run even when it is false.
    if (is_left || !(properties.condition || this.A.handle_condition_internally)) {
      callback();
      return;
    }
    catching(callback, () => this.A.run?.(this, properties, context, callback));
  }
  resume(context: WorkflowRunContext, callback: ActionCallback): void {
    // Nothing to resume is not an error; the workflow just goes on.
    if (this.A.resume) catching(callback, () => this.A.resume?.(this, context, callback));
    else callback();
  }

  return_ktype(): KtypeObject {
    // An action that returns nothing has the ktype 'null', so callers need no check for undefined.
    return ktypes.get(this.A.return_ktype?.(this) ?? 'null');
  }
  get_data_to_refresh(
    properties: AuthorValue,
    context: WorkflowRunContext,
  ): Record<string, AuthorValue> | null | undefined {
    // The condition must be exactly true here, while run_with accepts any truthy value.
    if (!this.A.data_to_refresh || properties?.condition !== true) return undefined;
    return this.A.data_to_refresh(this, properties, context.element);
  }

  // What its definition says.

  check_use_visible(): boolean {
    return !!this.A.check_use_visible;
  }
  is_mergeable(): boolean {
    return !!this.A.is_mergeable;
  }
  /**
   * Results are sent unless the definition opts out, so a new action with a confidential result
   * has to set the flag.
   */
  safe_to_send(): boolean {
    return !this.A.do_not_send_result_to_client;
  }
  /**
   * Logging is likewise the default and is declined separately from sending.
   */
  safe_to_log(): boolean {
    return !this.A.do_not_log_result;
  }
  get_call(): AuthorValue {
    return this.A.call;
  }
  server_method(): string | undefined {
    return this.A.server_method;
  }
  server_method_resume(): string | undefined {
    return this.A.server_method_resume;
  }
  /**
   * An explicit false wins over the presence of a resume method. Without the flag, having
   * server_method_resume is enough for true.
   */
  terminate_server_workflow(): boolean {
    return this.A.terminate_server_workflow ?? !!this.server_method_resume();
  }
  can_server_side_redirect(): boolean | undefined {
    return this.A.can_redirect?.(this);
  }
  server_side_redirect(value: AuthorValue): AuthorValue {
    return this.A.server_side_redirect?.(this, value);
  }
  find_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    return this.find_my_expressions(filter);
  }
  use_injected_datasource(expression: Expression): [boolean, boolean] {
    return this.A.use_injected_datasource?.(this, expression) ?? [false, true];
  }
  get_injected_ktype(expression: Expression): string | KtypeObject | undefined {
    return this.A.get_injected_ktype?.(this, expression);
  }
  get_injected_display(expression: Expression): string | undefined {
    return this.A.get_injected_display?.(this, expression);
  }
  override get_field_metadata(): FieldsMetadata | undefined {
    return this.A.get_field_metadata?.(this);
  }

  static {
    // The methods are listed by name, so a renamed one must be changed here too. all_next() walks
    // through next() and so goes through the cached version.
    cache_methods(Action, run_cache, ['next', 'event']);
  }
}

/** Does nothing, and lets the workflow go on. */
const missing_action = (type: string): ActionDefinition => ({
  field_names: {},
  // With no run among these members, run() calls back at once.
  fields: () => [],
  display: () => `[missing: ${type}]`,
});

/**
 * Catches only what is thrown while fn runs. An error raised later, in a timer or a promise, must
 * be passed to the callback by the action itself.
 */
function catching(callback: ActionCallback, fn: () => void): void {
  try {
    fn();
  } catch (error) {
    callback(error);
  }
}
