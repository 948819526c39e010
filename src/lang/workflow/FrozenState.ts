import { ESTATE_PREFIX, NULL_VALUE_TO_REGISTER, NV_MARKER } from '@/constants/hydration';
import type { ElementInstance } from '@/core/element_instance';
import { dehydrate_tree, rehydrate_tree } from '@/db/hydrate';
import type { FrozenState as Frozen } from '@/lang/contracts/context';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import type { StartingContext, WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { ClientState, ElementStates, OtherData } from '@/lang/contracts/workflow_start';
import { evaluate } from '@/lang/evaluation/evaluator';
import { PageData, PreviousStep } from '@/lang/evaluation/state_keys';
import type { AppNode } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { run_once } from '@/u/shared/async/autorun';
import { ensure_ready, type PromiseClass } from '@/u/shared/async/k_async';
import { timestamp } from '@/u/shared/dates';
import { NotReadyError } from '@/u/shared/errors';
import { map_values } from '@/u/shared/k_object';
import type { Action } from './Action';
import { type Beginning, read_by_node, read_by_workflow } from './beginnings';
import { type Upload, upload_underway } from './uploads_underway';
import type { GenericEvent } from './WorkflowObject';

interface Held {
  value?: AuthorValue;
  /** Came from outside and has not been read yet. */
  dehydrated?: unknown;
  /** Worked out by this runtime in this run. */
  is_trusted?: boolean;
}

/** Seconds that elements may take until they can be read. */
const TIMEOUT = 30;

/** The names by which a server asks for what only a phone knows of its page. */
const told_to_server = {
  'Current Position': 'Current Position',
  'Current Page Width': 'Current Page Width',
  'Current Page Scrolling Position': 'Current Page Scroll Position',
} as const;

/**
 * The values that one run of a workflow has read, by state key: all its steps, and the server, see
 * the same.
 */
export class FrozenState implements Frozen {
  /** Set while values are written into a frozen state. Every element instance met calls it. */
  static dehydrate_context?: {
    instance?(instance: ElementInstance): void;
    save_to_state?(instance: ElementInstance, name: string, value: AuthorValue): void;
  };

  element_state: Record<string, ElementStates> = {};
  other_data: OtherData = {};
  private readonly context: StartingContext;
  private values = new Map<string, Held>();
  /** The workflows read ahead, by their stored record: each with the inputs that it relies on. */
  private read_ahead = new Map<StoredJSON, ReadonlySet<string>>();
  private events: readonly GenericEvent[] = [];
  /** Those for which the workflows have waited. */
  private uploads = new Map<ElementInstance, Upload>();

  constructor(context: StartingContext) {
    this.context = context;
    context.frozen_state = this;
  }

  has_key(key: string): boolean {
    return this.values.has(key);
  }
  get(key: string): AuthorValue {
    const held = this.values.get(key);
    if (held && 'dehydrated' in held) {
      held.value = rehydrate_tree(or_throw().db_instance(), held.dehydrated);
      delete held.dehydrated;
    }
    return held?.value;
  }
  set(key: string, value: AuthorValue): void {
    this.values.set(key, { value });
  }
  keys(): string[] {
    return [...this.values.keys()];
  }
  /** The next read works the value out anew. */
  clear(key: string): void {
    this.values.delete(key);
  }
  trust(key: string): void {
    const held = this.values.get(key);
    if (held) held.is_trusted = true;
  }
  is_trusted(key: string): boolean {
    return !!this.values.get(key)?.is_trusted;
  }

  /**
   * Reads what can change while the workflows run: what the elements show that they ask, the data of
   * groups and cells, the user. Waits until these can be read, and for files on their way into the
   * inputs that they ask. All else is read when an action asks.
   */
  freeze_workflows(events: Iterable<GenericEvent>, callback: (error?: unknown) => void): void {
    this.events = [...events];
    this.context._current_date_time ??= new Date(timestamp());
    const unread = this.events.filter((event) => !this.read_ahead.has(event.json._raw()));
    if (!unread.length) {
      callback();
      return;
    }
    run_once(TIMEOUT, () => {
      for (const event of unread) {
        const beginnings = [...read_by_workflow(event, this.context.element)];
        const inputs = this.read(beginnings, this.inputs_in_progress(beginnings));
        this.read_ahead.set(event.json._raw(), inputs);
      }
    }).callback(callback);
  }

  freeze_node(node: AppNode): PromiseClass<void> {
    return run_once(TIMEOUT, () => void this.read(read_by_node(node, this.context.element)));
  }

  /** Gives the inputs that are relied on, as the keys of their states. */
  private read(
    beginnings: Iterable<Beginning>,
    /** Nobody waits for the files of these. */
    in_progress?: ReadonlySet<ElementInstance>,
  ): Set<string> {
    const relied_on = new Set<string>();
    const before_read = (instance: ElementInstance) => {
      if (in_progress && !in_progress.has(instance)) this.wait_for_file(instance);
    };
    for (const beginning of beginnings) {
      for (const instance of this.meet(() => this.evaluate(beginning), before_read)) {
        if (instance.is_secure()) this.keep_secret(instance.state('value'));
        if (beginning.asks_validity) continue;
        if (!is_shown_input(instance) && !this.is_file_lost(instance)) continue;
        relied_on.add(this.freeze_validity(instance));
      }
    }
    return relied_on;
  }

  private evaluate({ stored, element }: Beginning): void {
    const context = element === this.context.element ? this.context : { ...this.context, element };
    try {
      evaluate(stored, context);
    } catch (error) {
      // Whatever else goes wrong is told by the action that needs the value.
      if (error instanceof NotReadyError) throw error;
    }
  }

  /** Those of which the workflow asks how their uploads go on, and so copes with one that runs. */
  private inputs_in_progress(beginnings: readonly Beginning[]): Set<ElementInstance> {
    const asked = beginnings.filter(({ asks_progress }) => asks_progress);
    return new Set(asked.flatMap((one) => [...this.meet(() => this.evaluate(one))]));
  }
  private wait_for_file(input: ElementInstance): void {
    const upload = this.uploads.get(input) ?? upload_underway(input);
    if (!upload) return;
    this.uploads.set(input, upload);
    // Who closes the page now would lose what he has sent.
    or_throw().workflow.all_changes_saved.add_key(upload.ended);
    ensure_ready(upload.ended);
  }
  private is_file_lost(input: ElementInstance): boolean {
    return this.uploads.get(input)?.has_arrived === false;
  }

  /** Gives the element instances that are written into state keys meanwhile, and enters them. */
  private meet(
    fn: () => void,
    before_read?: (instance: ElementInstance) => void,
  ): Set<ElementInstance> {
    const met = new Set<ElementInstance>();
    const outer = FrozenState.dehydrate_context;
    FrozenState.dehydrate_context = {
      instance(instance) {
        met.add(instance);
        before_read?.(instance);
      },
      save_to_state: (instance, name, value) => {
        this.states_of(instance)[name] = { value };
      },
    };
    try {
      fn();
    } finally {
      FrozenState.dehydrate_context = outer;
    }
    for (const instance of met) this.states_of(instance);
    return met;
  }

  private states_of(instance: ElementInstance): ElementStates {
    this.element_state[instance.dehydrate()] ??= {};
    return this.element_state[instance.dehydrate()] as ElementStates;
  }

  private freeze_validity(input: ElementInstance): string {
    const is_valid = !input.state('value_that_is_valid')?.[NV_MARKER] && !this.is_file_lost(input);
    this.states_of(input).value_that_is_valid = is_valid ? {} : { not_valid: true };
    return input.dehydrate();
  }
  /** Logs mask it, wherever it stands in them. */
  private keep_secret(value: AuthorValue): void {
    const known = this.other_data.secure_list ?? [];
    if (!known.includes(value)) this.other_data.secure_list = [...known, value];
  }

  /** Whether the workflows read ahead last rely on an input whose value is not valid. */
  has_invalid_state(): boolean {
    return this.events.some((event) =>
      [...(this.read_ahead.get(event.json._raw()) ?? [])].some((input) => this.is_invalid(input)),
    );
  }
  is_invalid(input: string): boolean {
    return !!this.element_state[input]?.value_that_is_valid?.not_valid;
  }

  /** What the server needs, ready for JSON. */
  get_client_state(): ClientState {
    const values: ClientState['values'] = {};
    const element_state = { ...this.element_state };
    const other_data = { ...this.other_data };
    const enter = (instance: string, states: ElementStates) => {
      element_state[instance] = { ...element_state[instance], ...states };
    };
    const met = this.meet(() => {
      this.context.element?.dehydrate?.();
      for (const [key, held] of this.values) {
        const value = 'dehydrated' in held ? held.dehydrated : dehydrate_tree(held.value);
        if (!key.startsWith(ESTATE_PREFIX)) values[key] = value;
        else enter(key.slice(ESTATE_PREFIX.length), states_from(value as Record<string, unknown>));
      }
    });
    for (const instance of met) enter(instance.dehydrate(), {});
    for (const [name, told_as] of Object.entries(told_to_server)) {
      const value = values[PageData(name) as string];
      if (value !== undefined) other_data[told_as] = value as number;
    }
    return { values, element_state, other_data };
  }
  serialize(): ClientState {
    return this.get_client_state();
  }
  /** Also for a server, which gets a phone's state in this form. */
  static deserialize(context: StartingContext, stored: ClientState): FrozenState {
    const state = new FrozenState(context);
    for (const [key, dehydrated] of Object.entries(stored.values)) {
      state.values.set(key, { dehydrated });
    }
    state.element_state = stored.element_state;
    state.other_data = stored.other_data;
    return state;
  }

  clone(context: StartingContext): FrozenState {
    const copy = new FrozenState(context);
    copy.values = new Map(Array.from(this.values, ([key, held]) => [key, { ...held }]));
    copy.read_ahead = new Map(this.read_ahead);
    copy.uploads = new Map(this.uploads);
    copy.element_state = map_values(this.element_state, (states) => ({ ...states }));
    copy.other_data = { ...this.other_data };
    return copy;
  }

  /** The result can be read at once; what the action has changed, when its properties are there. */
  update_from_action(
    action: Action,
    result: AuthorValue,
    properties: PromiseClass<AuthorValue>,
    context: WorkflowRunContext,
  ): PromiseClass<void> {
    const key = PreviousStep(action.id() as string);
    this.know(key, result);
    this.know(`${key}_ktype`, action.return_ktype().id());
    return properties.then((given) => {
      const refreshed = action.get_data_to_refresh(given, context);
      for (const name in refreshed) {
        const value = refreshed[name];
        if (value == null) this.clear(name);
        else this.know(name, value === NULL_VALUE_TO_REGISTER ? null : value);
      }
    });
  }
  private know(key: string, value: AuthorValue): void {
    this.values.set(key, { value, is_trusted: true });
  }
}

const is_shown_input = (instance: ElementInstance): boolean =>
  instance.element.get_states().includes('value_that_is_valid') && instance.is_visible();

const states_from = (record: Record<string, unknown> | null): ElementStates =>
  map_values(record ?? {}, (value) => ({ value }));
