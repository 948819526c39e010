/** A view whose workflows run, and the server's share of them as the test decides it. */
import type { Definition } from '../example/app/ship.ts';
import { type Message, type Stored, value } from '../example/app/stored_forms.ts';
import { WorkflowEngine } from '../src/client/workflow/WorkflowEngine.ts';
import { NV_MARKER } from '../src/constants/hydration.ts';
import core_actions from '../src/core/core_actions/index.ts';
import { transform_element } from '../src/core/core_elements/core_elements_utilities/element_transformer.ts';
import core_events from '../src/core/core_events/index.ts';
import type { ElementInstance } from '../src/core/element_instance/index.ts';
import type { ElementDefinition } from '../src/lang/contracts/element_definition.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type {
  WorkflowCallOutcome,
  WorkflowServerCall,
  WorkflowStartRequest,
} from '../src/lang/contracts/workflow_start.ts';
import type { GenericEvent } from '../src/lang/workflow/WorkflowObject.ts';
import { or_throw } from '../src/lib.ts';
import { initialize } from '../src/services/client/element_service.ts';
import type { LibParts } from './lib.ts';
import { open_view, type StoredElements } from './world.ts';

/**
 * Without an id a step is known by its place: the second one is `step1`. Give an id where `result`
 * has to refer to it.
 */
export type Step = [type: string, properties?: Stored, id?: string];

/** Actions in their order: each its type, its properties and an id when something refers to it. */
export const actions = (...steps: Step[]): Record<string, AuthorValue> =>
  Object.fromEntries(
    steps.map(([type, properties = {}, id], at) => [
      at,
      { id: id ?? `step${at}`, type, properties },
    ]),
  );

/**
 * Has no id of its own; `with_ids` adds one from the name under which the workflow is stored.
 */
export const workflow = (type: string, properties: Stored, steps: AuthorValue): AuthorValue => ({
  type,
  properties,
  actions: steps,
});

/** What a tap does. */
export const tapped = (...steps: Step[]): AuthorValue =>
  workflow('ButtonClicked', {}, actions(...steps));

/** Each has its name as its id. */
export const with_ids = (workflows: Record<string, AuthorValue> = {}) =>
  Object.fromEntries(Object.entries(workflows).map(([id, one]) => [id, { id, ...one }]));

/** What a step writes into a thing, by the names of its fields. */
export const fields = (values: Stored): Stored => ({
  ...Object.entries(values).map(([key, one]) => ({ key, value: one })),
});
/**
 * The names are completed here: `book` becomes the type `custom.book`. Its id is the last
 * argument, so that a later step can read the new thing through `result`.
 */
export const new_thing = (type: string, values: Stored, id?: string): Step => [
  'NewThing',
  { thing_type: `custom.${type}`, initial_values: fields(values) },
  id,
];
/** What a step has given, or what its fields and operators make of it. */
export const result = (action_id: string, ...names: string[]): Stored =>
  value('PreviousStep', { action_id }, ...names);

/** The view's own state of that name, whose value expressions read. */
export const state = (name: string, ...messages: Message[]): Stored =>
  value('GetElement', { element_id: 'view' }, { name: `custom.${name}_` }, ...messages);
/**
 * Writes what `state` reads: both turn `count` into `custom.count_` on the element `view`, the id
 * that `open_view` gives the page.
 */
export const set_state = (name: string, to: unknown): [string, Stored] => [
  'SetCustomState',
  { element_id: 'view', custom_state: `custom.${name}_`, value: to },
];

/**
 * Stands in for the value of an empty field, so that a reader can tell a missing value from a real
 * one.
 */
const not_valid = { [NV_MARKER]: true };

/** An input that wants a value. */
export const field = (): ElementDefinition =>
  transform_element('Field', {
    is_input: true,
    contains_group_data: false,
    initialize() {},
    add_an_invisible_div_on_the_top: false,
    field_names: { secret: {} },
    get_state_value: () => 'text',
    // Any falsy value fails, so 0 and an empty text count as missing.
    content_validated: (value: AuthorValue) => !!value,
    is_secure: (instance: ElementInstance) => !!instance.get_static_property('secret'),
    // Two of the states are functions of the others, so they follow `value` without being set. The
    // mark for a missing value needs both an empty field and an earlier `display_validity`
    // message, and it goes away as soon as something is filled in.
    register(input: ElementInstance) {
      input.state('value', '');
      input.state('value_that_is_valid', () => input.state('value') || not_valid);
      input.state(
        'display_invalid',
        () => !input.state('value') && input.state('is_shown_invalid'),
      );
      input.on_message('display_validity', () => input.state('is_shown_invalid', true));
      input.on_message('reset_input', () => input.state('value', ''));
      input.on_message('set_focus', () => input.state('is_focused', true));
    },
  } as unknown as ElementDefinition);

/**
 * May answer at once or later; a promise lets a test hold a call open while it looks at the view.
 */
type Reply = (call: WorkflowServerCall) => WorkflowCallOutcome | Promise<WorkflowCallOutcome>;

/**
 * What a test holds of an opened view: it starts workflows with `run`, decides the server's part
 * with `answer`, and then looks at `requests` and at the view's states.
 */
export interface Workflows {
  page: ElementInstance;
  engine: WorkflowEngine;
  /** What the server was asked. */
  requests: WorkflowStartRequest[];
  /** How it answers each call from now on. */
  answer(reply: Reply): void;
  event(id: string): GenericEvent;
  /** The instance of one of the view's own elements. */
  find(id: string): ElementInstance;
  /**
   * Takes the ids of workflows, which are the keys they were passed under.
   */
  run(...ids: string[]): ReturnType<WorkflowEngine['run_workflows']>;
  /**
   * Takes the short name, `count` for the state `custom.count_`.
   */
  read(state_name: string): AuthorValue;
}

/** `states` are those of the view, each with the id of its type. */
export function open_workflows(
  workflows: Record<string, AuthorValue>,
  {
    states = { count: 'number' },
    elements = {},
    lib,
    ...more
  }: {
    states?: Record<string, string>;
    elements?: StoredElements;
    lib?: LibParts;
    definitions?: Record<string, AuthorValue>;
    app?: AuthorValue;
    serve?: (app: Definition) => void;
  } = {},
): Workflows {
  // Comes before the view is opened, since the elements are made by the call to `open_view`.
  initialize();
  const engine = new WorkflowEngine();
  const requests: WorkflowStartRequest[] = [];
  // Until a test calls `answer`, each call succeeds without any further result.
  let reply: Reply = () => ({ outcome: 'success' });

  // Plays the server's side of a request. It does not wait for the answers itself; they reach the
  // engine through `callback`, as one object with an outcome for each `server_call_id`. If one
  // reply throws or rejects, the whole request fails with that error.
  async function post(_: string, request: WorkflowStartRequest, callback: AuthorValue) {
    // A copy by way of JSON, as a real request would carry it: members that are undefined drop
    // out, and later changes to the request do not alter what the test reads.
    const sent: WorkflowStartRequest = JSON.parse(JSON.stringify(request));
    requests.push(sent);
    // The replies are asked for in the order of the calls but run side by side, so a slow one does
    // not hold back the start of the next.
    const outcomes = sent.calls.map(async (call) => [call.server_call_id, await reply(call)]);
    Promise.all(outcomes).then(
      (settled) => callback(null, Object.fromEntries(settled)),
      (failure) => callback(failure),
    );
  }

  // For example `count: 'number'` becomes `count_: { display: 'count', value: 'number' }`, the key
  // that `state` and `read` expect after `custom.`.
  const custom_states = Object.entries(states).map(([name, type]) => [
    `${name}_`,
    { display: name, value: type },
  ]);
  // Later entries win: a definition from the test replaces a core one of the same name, and a
  // member of its `lib` replaces the one given here as a whole. Whoever passes a `location` must
  // therefore bring `post` along, or no request is recorded.
  const page = open_view(elements, {
    ...more,
    workflows: with_ids(workflows),
    custom_states: Object.fromEntries(custom_states),
    definitions: {
      ...Object.fromEntries(
        Object.keys(core_actions).map((type) => [`Action:${type}`, core_actions[type]]),
      ),
      ...Object.fromEntries(
        Object.entries(core_events).map(([type, definition]) => [`Event:${type}`, definition]),
      ),
      'Element:Field': field(),
      ...more.definitions,
    },
    lib: {
      workflow: engine,
      plugin_prefixes: {
        datasource: 'Datasource:',
        element: 'Element:',
        action: 'Action:',
        event: 'Event:',
      },
      location: { post, is_online: () => true },
      current_timezone: () => 'UTC',
      current_user: () => or_throw().db_instance().get('no_user'),
      kestro_version: () => 30,
      ...lib,
    } as LibParts,
  });
  const event = (id: string) => or_throw().app().event(id) as GenericEvent;
  return {
    page,
    engine,
    requests,
    // Changes the variable that `post` reads for each call, so calls already asked keep the
    // earlier reply.
    answer(next) {
      reply = next;
    },
    event,
    // Looks only among the page's direct children; an element inside a group is not found, and the
    // result is then undefined despite its type.
    find: (id) => page.children.find((child) => child.element_id() === id) as ElementInstance,
    // Hands over the events in the order of the ids, with the page as the element they run on.
    run: (...ids) => engine.run_workflows({ element: page }, ids.map(event)),
    read: (name) => page.state(`custom.${name}_`),
  };
}
