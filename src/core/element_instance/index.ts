import { ELEMENT_INSTANCE_DEHYDRATE } from '@/constants/hydration';
import { dehydrate_prefix } from '@/db/hydrate';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Instance } from '@/lang/evaluation/instance';
import { FrozenState } from '@/lang/workflow/FrozenState';
import { log } from '@/logger';
import { type Autorun, autorun_top, type Watcher } from '@/u/shared/async/autorun';
import { Dependency, type DependencyClass } from '@/u/shared/async/dependency';
import { ensure_ready, FakeKey, type Key, WaitFor } from '@/u/shared/async/k_async';
import { cache_methods, run_cache } from '@/u/shared/cached';
import { ensure_kestro_error, UnexpectedError } from '@/u/shared/errors';
import { injected_context, prop_eval_context } from './context';
import { key_of, lifecycle_statuses, reach, type StepKeys } from './lifecycle';
import { find_existing, find_instance_by_id, rehydrate, try_register } from './lookup';
import {
  add_handler,
  type MessageHandler,
  type MessageHandlers,
  remove_handler,
  send,
  supports_message,
} from './messages';
import {
  child_namespace_prefix,
  type Entries,
  enter,
  type Namespace,
  type Newcomers,
  namespace_of,
  visible_instances,
} from './namespaces';
import * as resources from './resources';
import { is_asked, type Request, read_state, type States, write_state } from './states';
import {
  count_descendants,
  default_register_children,
  register_children,
  register_self,
} from './tree';
import { is_visible, update_animating, update_visible, wait_for_visible_lite } from './visibility';

export type InstanceMode = 'run' | 'edit' | 'thumbnail' | 'responsive' | 'reusable_edit';

export type Dimension = 'width' | 'height';
type Callback = () => void;
type TimerId = ReturnType<typeof setTimeout>;

const statuses = lifecycle_statuses;

/**
 * One element of a page or view while it is shown. Components, expressions and workflows reach the
 * element through it alone, and what they start through it ends with it.
 *
 * A view makes thousands of these before its first draw. So whatever is empty is made on first use.
 */
export class ElementInstance implements Instance {
  static readonly modes = {
    RUN: 'run',
    EDIT: 'edit',
    THUMBNAIL: 'thumbnail',
    RESPONSIVE: 'responsive',
    REUSABLE_EDIT: 'reusable_edit',
  } as const satisfies Record<string, InstanceMode>;
  static readonly ALL_MODES: readonly InstanceMode[] = Object.values(ElementInstance.modes);
  static readonly lifecycle_statuses = lifecycle_statuses;
  static readonly rehydrate = rehydrate;

  readonly element: GenericElement;
  readonly mode: InstanceMode;
  status: number = statuses.CONSTRUCTED;
  _keys: StepKeys | undefined = undefined;

  _parent: ElementInstance | null | undefined = undefined;
  _children: ElementInstance[] | undefined = undefined;
  _id_namespace: Namespace | undefined = undefined;
  _newcomers: Newcomers | undefined = undefined;
  _entries: Entries | undefined = undefined;

  _states: States | undefined = undefined;
  _watchers: Record<string, Watcher<AuthorValue>> | undefined = undefined;
  _created_watchers: Record<string, true> | undefined = undefined;
  _p_context: EvalContext | undefined = undefined;
  _msg_handlers: MessageHandlers | undefined = undefined;

  /** The element's own wish, whatever holds it. */
  private __is_visible_me = false;
  _is_visible_me_dependency: DependencyClass | undefined = undefined;
  /** Null until somebody asks. */
  _is_visible: boolean | null = null;
  _is_visible_dependency: DependencyClass | undefined = undefined;
  _is_visible_cbs: Callback[] | undefined = undefined;
  _setting_visible = false;
  has_been_visible = false;
  evaluating_visibility = false;
  /** Null before the first show or hide. */
  _has_been_hidden: boolean | null = null;
  _is_animating_me = false;
  _is_animating = false;
  _is_animating_dependency: DependencyClass | undefined = undefined;

  _destroy_fns: Callback[] | undefined = undefined;
  _grouped_autoruns: Map<string, Autorun[]> | undefined = undefined;
  activeTimeouts: resources.ActiveTimers | undefined = undefined;
  _destroy_started = false;
  _is_destroyed = false;

  /**
   * Set by the component that draws the element, the only one that needs to hear: called when the own
   * visibility turns, and when somebody first wants the element's size or its presses, which are the
   * states "run_on_layout" and "run_on_is_pressed".
   */
  listener: ((instance: ElementInstance) => void) | undefined = undefined;
  /** What is asked of that component: one bit for each request. */
  asked = 0;
  /** What that component has drawn of the element. Only it knows how to read it. */
  drawn: unknown = undefined;
  /** Whether its component is on the screen, where that of a hidden element isn't. */
  has_component = false;
  /** A sheet was shown before it had a component. */
  show_on_mount = false;
  reactAnimatedRef: AuthorValue = undefined;

  constructor(element: GenericElement, mode: InstanceMode) {
    if (!ElementInstance.ALL_MODES.includes(mode))
      throw new UnexpectedError(`unrecognized: ${mode}`);
    this.element = element;
    this.mode = mode;
    if (mode !== 'run') this._children = [];
    this.__is_visible_me =
      mode === 'run'
        ? element.is_visible_on_page_load()
        : autorun_top(() => element.is_visible_on_page_load());
  }

  run_mode(): boolean {
    return this.mode === 'run';
  }
  edit_mode(): boolean {
    return this.mode === 'edit';
  }
  thumbnail_mode(): boolean {
    return this.mode === 'thumbnail' || this.mode === 'reusable_edit';
  }
  reusable_edit_mode(): boolean {
    return this.mode === 'reusable_edit';
  }
  responsive_mode(): boolean {
    return this.mode === 'responsive';
  }
  element_id(): string {
    return this.element.id() as string;
  }
  toString(): string {
    return `ElementInstance:${this.element.type()}`;
  }
  get_static_property(name: string, only_static?: boolean): AuthorValue {
    return this.element.get_styleable_static_property(name, only_static);
  }
  get_styleable_static_property(name: string, only_static?: boolean): AuthorValue {
    return this.element.get_styleable_static_property(name, only_static);
  }

  // Its life, step by step.

  private has(status: number): boolean {
    return (this.status & status) !== 0;
  }
  get is_registered(): boolean {
    return this.has(statuses.REGISTERED);
  }
  get has_skeleton(): boolean {
    return this.has(statuses.HAS_SKELETON);
  }
  get is_drawn(): boolean {
    return this.has(statuses.DRAWN);
  }
  get is_solid_initialized(): boolean {
    return this.has(statuses.SOLID_INITIALIZED);
  }
  get children_are_registered(): boolean {
    return this.has(statuses.CHILDREN_REGISTERED);
  }
  get children_being_registered(): boolean {
    return this.has(statuses.CHILDREN_BEING_REGISTERED);
  }
  get children_are_drawn(): boolean {
    return this.has(statuses.CHILDREN_DRAWN);
  }
  get is_ready(): boolean {
    return this.is_registered;
  }
  get _has_become_visible(): Key {
    if (!this.has_been_visible) this._update_visible();
    return this.has_been_visible ? FakeKey() : key_of(this, 'become_visible');
  }
  /** Turned once the element has been measured. */
  get setup_sizing_key(): Key {
    return key_of(this, 'setup_sizing');
  }
  get_skeleton_ready_key(): Key {
    return this.has_skeleton ? FakeKey() : key_of(this, 'skeleton_ready');
  }
  get_children_drawn_key(): Key {
    return this.children_are_drawn ? FakeKey() : key_of(this, 'children_drawn');
  }
  get_children_registered_key(): Key {
    return this.children_are_registered ? FakeKey() : key_of(this, 'children_registered');
  }
  get_is_ready_key(): Key {
    return this.is_ready ? FakeKey() : key_of(this, 'is_ready');
  }
  mark_skeleton_ready(): void {
    this.status |= statuses.HAS_SKELETON;
    reach(this, 'skeleton_ready');
  }
  mark_component(is_there: boolean): void {
    this.has_component = is_there;
    if (!is_there) return;
    reach(this, 'component');
    // It may go again, and others wait for its return.
    if (this._keys) this._keys.component = undefined;
  }
  mark_children_drawn(): void {
    this.status |= statuses.CHILDREN_DRAWN;
    reach(this, 'children_drawn');
  }
  mark_solid_initialized(): void {
    this.status |= statuses.SOLID_INITIALIZED;
  }
  mark_children_registered(): void {
    this.status |= statuses.CHILDREN_REGISTERED;
    reach(this, 'children_registered');
  }

  // States: reactive values by name.

  /** Sets the state when a value is given, else reads it; `raw` leaves a computed state uncalled. */
  state(name: string, value?: AuthorValue, raw = false): AuthorValue {
    if (value === undefined) return read_state(this, name, raw);
    write_state(this, name, value);
    return undefined;
  }
  /** For the component that draws the element, which is drawn again when the answer turns. */
  is_asked(request: Request): boolean {
    return is_asked(this, request);
  }
  current_width(): AuthorValue {
    return this.state('current_width');
  }
  current_height(): AuthorValue {
    return this.state('current_height');
  }
  _dimension_box(dimension: Dimension): number {
    return dimension === 'width' ? this.element.get_width() : this.element.get_height();
  }

  /** What the first reader of a size gets, before anything is measured. */
  _first_size(_state: 'current_width' | 'current_height'): number {
    this.state('run_on_layout', true);
    ensure_ready(this.setup_sizing_key);
    return 0;
  }

  /** The same for the pointer. Over an element of a phone there is none. */
  _first_pointer_state(state: 'is_pressed' | 'is_hovered'): boolean {
    if (state === 'is_pressed') this.state('run_on_is_pressed', true);
    return false;
  }

  // The tree of instances, and how they find each other.

  /** An instance of another element, of the same kind and mode as this one. */
  make(element: GenericElement): ElementInstance {
    return new (this.constructor as typeof ElementInstance)(element, this.mode);
  }

  parent(): ElementInstance | null | undefined {
    return this._parent;
  }
  root_instance(): ElementInstance {
    return this.parent()?.root_instance() ?? this;
  }
  /** A view's instances are made as it is drawn: the first read makes the children. */
  get children(): ElementInstance[] {
    if (!this._children) autorun_top(() => this.register_children());
    return this._children ?? [];
  }
  set children(children: ElementInstance[] | undefined) {
    this._children = children;
    this.status |= statuses.CHILDREN_BEING_REGISTERED;
  }
  /** Those that have been made. */
  get current_children(): readonly ElementInstance[] {
    return this._children ?? NONE;
  }
  total_descendants(): number {
    return count_descendants(this);
  }
  register(parent?: ElementInstance | null): void {
    this.register_self(parent);
    this.register_children_deep();
  }
  register_self(parent?: ElementInstance | null): void {
    register_self(this, parent);
  }
  /** What runs makes its children when somebody first needs them. */
  protected registers_at_once(): boolean {
    return !this.run_mode();
  }
  register_children_deep(): void {
    if (!this.registers_at_once()) return;
    this.register_children();
    for (const child of this.children) child.register_children_deep();
  }
  register_children(): void {
    register_children(this);
  }
  _default_register_children(nodes: ArrayLike<GenericElement>): void {
    default_register_children(this, nodes);
  }

  split_namespace(): void {
    this._id_namespace = new Map();
    this._id_namespace.set(this.element_id(), this);
    this._newcomers = undefined;
  }
  get_namespace(): Namespace | undefined {
    return namespace_of(this);
  }
  add_to_namespace(instance: ElementInstance, key = instance.element_id()): void {
    enter(this, instance, key);
  }
  child_namespace_prefix(): string {
    return child_namespace_prefix(this);
  }
  /** Equal instances have equal texts. It is their identity in caches, too. */
  toUniqueString(): string {
    return (this.parent()?.child_namespace_prefix() ?? '') + this.element_id();
  }
  find_instance_by_id_no_retry(id: string): ElementInstance | null {
    return find_existing(this, id);
  }
  /** For computations: an element that nobody has drawn yet is made, and they run again. */
  find_instance_by_id(id: string | null | undefined): ElementInstance | null {
    return find_instance_by_id(this, id);
  }
  try_register(node: GenericElement, child_id?: string): ElementInstance | null {
    return try_register(this, node, child_id);
  }
  get_visible_instances(): ElementInstance[] {
    return visible_instances(this);
  }
  dehydrate(): string {
    FrozenState.dehydrate_context?.instance?.(this);
    return dehydrate_prefix(ELEMENT_INSTANCE_DEHYDRATE) + this.toUniqueString();
  }
  /** Whether it shows a reusable element within that same reusable element. */
  is_self_nested_custom(): boolean {
    const custom_id = this.get_static_property('custom_id');
    if (!custom_id) return false;
    for (let above = this.parent(); above; above = above.parent()) {
      if (above.element_id() === custom_id) return true;
      if (above.get_static_property('custom_id') === custom_id) return true;
    }
    return false;
  }

  // Evaluation.

  prop_eval_context(fresh = false): EvalContext {
    return prop_eval_context(this, fresh);
  }
  get_injected_context(value: AuthorValue, ktype_id: string): EvalContext {
    return injected_context(this, value, ktype_id);
  }
  on_run_eval_error(prop_name: string, error: unknown): void {
    log(ensure_kestro_error(error).extend({ element_instance: this, prop_name }));
  }

  // Messages: what workflows and the element's components tell each other.

  message(name: string, ...args: AuthorValue[]): void {
    send(this, name, args);
  }
  supports_message(name: string): boolean {
    return supports_message(this, name);
  }
  get_messages(): string[] {
    return this.element.get_messages();
  }
  on_message<H extends MessageHandler>(name: string, handler: H): H {
    add_handler(this, name, handler);
    return handler;
  }
  off_message(name: string, handler: MessageHandler): void {
    remove_handler(this, name, handler);
  }

  // Visibility.

  get _is_visible_me(): boolean {
    return this.__is_visible_me;
  }
  set _is_visible_me(value: boolean) {
    const turns = value !== this.__is_visible_me;
    // Its visibility is worked out when somebody asks: later it can't be known that it was seen.
    if (turns && !value && this.has_component && !this.has_been_visible) this._update_visible();
    this.__is_visible_me = value;
    this._is_visible_me_dependency?.invalidate();
    if (turns) this.listener?.(this);
  }
  /** In the web editor an element counts as hidden until it has a place in the canvas. */
  get is_placed(): boolean {
    return true;
  }
  is_visible_me(): boolean {
    this._is_visible_me_dependency ??= Dependency();
    this._is_visible_me_dependency.register();
    return this._is_visible_me;
  }
  is_visible(untracked = false): boolean {
    return is_visible(this, untracked);
  }
  _update_visible(): void {
    update_visible(this);
  }
  wait_for_visible_lite(callback: Callback, no_shortcut = false): void {
    wait_for_visible_lite(this, callback, no_shortcut);
  }
  /** Also waits for the element's component. */
  wait_for_visible(callback: Callback): void {
    this.wait_for_visible_lite(() => {
      if (this.has_component) callback();
      else WaitFor(key_of(this, 'component'), callback);
    });
  }
  /** Only once its own animation is over does a hidden element give up its place. */
  should_collapse(): boolean {
    return !this.is_visible_me() && !(this.is_animating() && this._is_animating_me);
  }
  set_animating(value: boolean): void {
    if (value === this._is_animating_me) return;
    this._is_animating_me = value;
    this._update_animating();
  }
  _update_animating(): void {
    update_animating(this);
  }
  is_animating(untracked = false): boolean {
    if (!untracked) {
      this._is_animating_dependency ??= Dependency();
      this._is_animating_dependency.register();
    }
    return this._is_animating;
  }

  // Workflows pass the fields of their action, which only web pages use.

  do_show(..._action: AuthorValue[]): void {
    this._has_been_hidden = false;
    const { E } = this.element;
    if (E.do_show) E.do_show(this);
    else this.set_visible(true);
  }
  do_hide(..._action: AuthorValue[]): void {
    this._has_been_hidden = true;
    const { E } = this.element;
    if (E.do_hide) E.do_hide(this);
    else this.set_visible(false);
  }
  private set_visible(value: boolean): void {
    this._is_visible_me = value;
    this._update_visible();
  }
  workflow_show(...action: AuthorValue[]): void {
    const { E } = this.element;
    if (E.workflow_show) E.workflow_show(this, ...action);
    else this.do_show(...action);
  }
  workflow_hide(...action: AuthorValue[]): void {
    const { E } = this.element;
    if (E.workflow_hide) E.workflow_hide(this, ...action);
    else this.do_hide(...action);
  }

  // What ends with the instance.

  autorun(fn: () => unknown, final?: Callback | null): Autorun {
    return resources.start_autorun(this, fn, final);
  }
  _run_if_not_destroying<T>(fn: () => T): T | undefined {
    return this._destroy_started ? undefined : fn();
  }
  grouped_autorun(group: string, fn: () => unknown): Autorun {
    return resources.start_grouped_autorun(this, group, fn);
  }
  destroy_grouped_autoruns(group: string): void {
    resources.destroy_grouped_autoruns(this, group);
  }
  setTimeout(fn: Callback, milliseconds: number): TimerId {
    return resources.start_timeout(this, fn, milliseconds);
  }
  setInterval(fn: Callback, milliseconds: number): TimerId {
    return resources.start_interval(this, fn, milliseconds);
  }
  clearTimeout(id: TimerId | null | undefined): void {
    resources.stop_timer(this, id);
  }
  clearInterval(id: TimerId | null | undefined): void {
    resources.stop_timer(this, id);
  }
  register_workflows(events: Iterable<AuthorValue>): void {
    resources.register_workflows(this, events);
  }
  /** The key to wait for before the element's workflows are registered. */
  can_register_workflows(): Key | undefined {
    const { E } = this.element;
    if (E.can_register_workflows) return E.can_register_workflows(this);
    return this.parent()?.can_register_workflows();
  }
  on_destroy(fn: Callback): void {
    if (this._is_destroyed) {
      fn();
      return;
    }
    this._destroy_fns ??= [];
    this._destroy_fns.push(fn);
  }
  destroy(): void {
    resources.destroy(this);
  }
  destroy_started(): boolean {
    return this._destroy_started;
  }
  is_destroyed(): boolean {
    return this._is_destroyed;
  }

  is_secure(): boolean {
    const { E } = this.element;
    return !!E.is_secure?.(this);
  }
  /** The native view that animates the element. */
  setReactAnimatedRef(ref: AuthorValue): void {
    this.reactAnimatedRef = ref;
  }
  getReactAnimatedRef(): AuthorValue {
    return this.reactAnimatedRef;
  }

  static {
    cache_methods(ElementInstance, run_cache, ['is_self_nested_custom']);
  }
}

const NONE: readonly ElementInstance[] = [];
