/*
 * Holds the definitions of the events that can start a workflow, in tables for pages, for elements
 * and for the backend, and apart from them the custom event. Each table maps a type name to a
 * function that makes the definition. Small helpers shape the parts that recur: redirecting
 * events, element events and events named by their author. The labels are functions of the event
 * and must also work without one, because a type can be shown before any workflow uses it. Where
 * starting a workflow needs more than an announced name, `register` points to the module that does
 * the watching.
 */
import { DEFAULT_CATCHER_TYPE } from '@/constants/workflow';
import { custom_tz_field_names } from '@/core/timezone_fields';
import type { EventDefinition } from '@/lang/contracts/event';
import * as ktypes from '@/lang/ktypes';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { on_client } from '@/u/shared/run_environment';
import { DEFAULT_INTERVAL, register_interval } from './interval';
import { register_condition } from './turning_conditions';
import { register_catcher } from './uncaught_errors';

/** Functions, so that an event that no workflow waits for costs nothing. */
type Events = Record<string, () => EventDefinition>;

/**
 * Without an event or a root the answer is false, so such labels speak of clicks and not of taps.
 */
const is_on_mobile = (event?: GenericEvent) => !!event?.root()?.is_mobile();
/**
 * Turns a missing property into null but keeps an empty text, which the callers then treat as no
 * name.
 */
const text = (event: GenericEvent | undefined, name: string): string | null =>
  event?.get_static_property(name) ?? null;

const redirecting = (
  label: string,
  applies: (is_logged_in: boolean) => boolean,
): EventDefinition => ({
  eventType: 'Event',
  display: () => label,
  can_redirect: true,
  // The current user is asked for on each call, so the answer fits whoever is logged in then and
  // not when the definition was made.
  server_side_redirect: () => applies(or_throw().current_user().is_logged_in()),
});

/**
 * `LoggedIn` and `LoggedOut` apply in opposite cases, and `PageLoaded` in both.
 */
export const page_events: Events = {
  LoggedIn: () => redirecting('User is logged in', (is_logged_in) => is_logged_in),
  LoggedOut: () => redirecting('User is logged out', (is_logged_in) => !is_logged_in),
  PageLoaded: () => redirecting('Page is loaded', () => true),
  // Starts once unless the author chooses otherwise, and is the one event here whose condition
  // must be given.
  ConditionTrue: () => ({
    eventType: 'Event',
    field_names: { run_when: { default: 'just_once' } },
    condition_not_optional: true,
    register: register_condition,
  }),
  OnPageError: () => ({
    eventType: 'Event',
    field_names: { caught_error_origins: { default: DEFAULT_CATCHER_TYPE } },
    display: () => 'An unhandled error occurs',
    defaultWorkflowName: () => 'Unhandled error',
    register: register_catcher,
  }),
  DoInterval: () => ({
    eventType: 'Event',
    field_names: { interval: { default: DEFAULT_INTERVAL } },
    // An event with interval 10 reads "Do every 10 seconds", one without an interval shows the
    // default, and no event at all gives the X. A stored 0 stays 0, since `??` replaces missing
    // values alone.
    display: (event) =>
      `Do every ${event ? (event.get_static_property('interval') ?? DEFAULT_INTERVAL) : 'X'} seconds`,
    defaultWorkflowName: () => 'Recurring',
    // One text for any length of interval, unlike the label above.
    folderName: () => 'Do every X seconds',
    register: register_interval,
  }),
};

/**
 * The labels begin with a space or an apostrophe because they are written to follow the name of an
 * element.
 */
const of_element = (
  display: string | ((event?: GenericEvent) => string),
  more: Partial<EventDefinition> & { name?: string } = {},
): EventDefinition => {
  // `name` is taken out because it becomes `defaultWorkflowName` and is not a member of the
  // definition.
  const { name, ...members } = more;
  const label = typeof display === 'string' ? () => display : display;
  // An empty `name` counts as given, and only a missing one falls back on the label. As `members`
  // come last, they can replace what stands before them.
  return {
    eventType: 'Element Event',
    display: label,
    defaultWorkflowName: name === undefined ? label : () => name,
    ...members,
  };
};

export const element_events: Events = {
  ButtonClicked: () => of_element((event) => (is_on_mobile(event) ? ' is tapped' : ' is clicked')),
  // The empty name keeps " is pressed" out of the default workflow name.
  ElementPressed: () =>
    of_element(' is pressed', {
      name: '',
      field_names: { min_duration: { default: 500 } },
    }),
  InputChanged: () =>
    of_element("'s value is changed", {
      name: ' value changed',
      element_name: 'An input',
    }),
  PopupClosed: () => of_element(' is closed', { name: ' closing', element_name: 'A popup ' }),
  PopupOpened: () => of_element(' is opened', { name: ' opening', element_name: 'A popup ' }),
  MapMarkerClicked: () =>
    of_element((event) => (is_on_mobile(event) ? "'s marker is tapped" : "'s marker is clicked"), {
      name: '',
      element_name: 'A map',
    }),
  OnError: () => of_element(' has an error running a workflow'),
};

/** Named by its author: `wanted` is shown until it has a name. */
const named = (
  name_of: (event?: GenericEvent) => string | null,
  labels: { ending: string; generic?: string; wanted: string; unnamed: string },
): Pick<EventDefinition, 'display' | 'defaultWorkflowName'> => ({
  // The generic label goes first, but just where the type has one; a custom event shows its name
  // even then. With the name "Paid" and the ending " is called" the result is "Paid is called".
  display(event, generic) {
    if (generic && labels.generic) return labels.generic;
    const name = name_of(event);
    return name ? name + labels.ending : labels.wanted;
  },
  // An empty name is treated like a missing one.
  defaultWorkflowName: (event) => name_of(event) || labels.unnamed,
});

/**
 * Where this runs decides the ending: on the client an event "Paid" reads "Paid is triggered",
 * elsewhere simply "Paid".
 */
export const custom_event = (): EventDefinition => ({
  eventType: 'Custom Event',
  field_names: { event_name: {}, parameters: {} },
  folderName: () => 'Custom event',
  ...named((event) => text(event, 'event_name'), {
    ending: on_client() ? ' is triggered' : '',
    wanted: 'Create a custom event...',
    unnamed: 'Unnamed event',
  }),
});

/**
 * Gives null when no type is chosen or the chosen one is missing, so both callers fall back on
 * their general text. A type that exists but has an empty display name becomes "Thing".
 */
function changed_type(event?: GenericEvent): string | null {
  const id = text(event, 'data_trigger_type');
  const type = id ? ktypes.get(id) : null;
  return type && !type.is_missing() ? type.display() || 'Thing' : null;
}

/**
 * The time zone fields are spread in last, so they would win over a field of the same name.
 */
export const backend_events: Events = {
  APIEvent: () => ({
    eventType: 'API Event',
    field_names: {
      wf_name: {},
      expose: { default: true },
      auth_unecessary: { default: false },
      ignore_privacy_rules: { default: false },
      trigger_option: { default: 'post' },
      return_200_if_not_run: { default: false },
      parameters: {},
      detect_request: {},
      include_headers: {},
      parameter_def: { default: 'manual' },
      modify_types: {},
      response_type: { default: 'json' },
      redirect_page_success: {},
      redirect_page_error: {},
      ...custom_tz_field_names,
    },
    ...named((event) => text(event, 'wf_name'), {
      ending: ' is called',
      generic: 'API Workflow',
      wanted: 'New API workflow...',
      unnamed: 'Unnamed endpoint',
    }),
  }),
  RecurringEvent: () => ({
    eventType: 'Recurring Event',
    field_names: {
      event_name: {},
      custom_event_data_type: {},
      ignore_privacy_rules: { default: false },
      ...custom_tz_field_names,
    },
    ...named((event) => text(event, 'event_name'), {
      ending: "'s scheduled time",
      generic: 'Recurring event',
      wanted: 'New recurring event...',
      unnamed: 'Untitled',
    }),
  }),
  // Labelled by the data type it watches and not by `event_name`, which is why it does not use
  // `named`.
  DatabaseTriggerEvent: () => ({
    eventType: 'Database Trigger Event',
    field_names: { event_name: {}, data_trigger_type: {}, ...custom_tz_field_names },
    // For a type shown as "Order" this gives "A Order is modified", as the article is fixed, and
    // the workflow is called "Order modified".
    display(event, generic) {
      if (generic) return 'Database trigger event';
      const type = changed_type(event);
      return type ? `A ${type} is modified` : 'New database trigger event...';
    },
    defaultWorkflowName(event) {
      const type = changed_type(event);
      return type ? `${type} modified` : 'Unspecified data modification';
    },
  }),
};
