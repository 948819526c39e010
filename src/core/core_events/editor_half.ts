/*
 * Gives the built-in event definitions what an editor needs: the fields to show for an event, the
 * metadata of those fields and a check for mistakes. Three tables keyed by event type hold the
 * answers. add_editor_half puts closures on each definition, which look their type up in the
 * tables when they are called. Mistakes go out as text through the report callback that the caller
 * passes in.
 */
import { EditorType } from '@/constants/editor_types';
import { ERROR_CATCHER_TYPES } from '@/constants/workflow';
import { editor_lib } from '@/editor/host';
import type { EventDefinition } from '@/lang/contracts/event';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { own } from '@/u/shared/k_object';
import core_events from '.';

/* What the editor asks of the built-in events. */

type Report = (message: string) => void;

/**
 * The entries are functions so that editor_lib() and its sets are asked for when the fields are
 * wanted, not while this module loads.
 */
const rows: Record<string, () => EditorField[]> = {
  OnPageError: () => [
    {
      name: 'caught_error_origins',
      caption: 'Catch ',
      editor: EditorType.Dropdown,
      set: new (editor_lib().sets.get_set('Object'))(Object.fromEntries(ERROR_CATCHER_TYPES)),
    },
  ],
  DoInterval: () => [
    { name: 'interval', caption: 'Interval (seconds)', editor: EditorType.StaticNumber },
  ],
  ElementPressed: () => [
    {
      name: 'min_duration',
      caption: 'Min duration (ms)',
      editor: EditorType.StaticNumber,
      optional: true,
    },
  ],
};

const metadata: Record<string, FieldsMetadata> = {
  OnPageError: {
    caught_error_origins: {
      caption: 'Catch ',
      ktype_id: 'text',
      // The dropdown takes its choices from the same map, so a choice added there is offered and
      // accepted together.
      validate: (event) =>
        ERROR_CATCHER_TYPES.has(event.get_static_property('caught_error_origins')),
    },
  },
  DoInterval: { interval: { caption: 'Interval (seconds)', ktype_id: 'number' } },
  ElementPressed: {
    min_duration: { caption: 'Min duration (ms)', ktype_id: 'number', optional: true },
  },
};

/** A workflow that promises values has to give them, whichever way it ends. */
function check_returns(event: GenericEvent, report: Report): void {
  const fields = event.returnFields();
  if (!fields.length) return;
  // An action counts here when its condition is empty. With one required field, a count of 0 or 2
  // is reported and 1 passes; if all fields are optional, 0 passes too.
  const unconditional = event
    .actions('TerminateWorkflow')
    .filter((action) => action.property('condition').is_empty()).length;
  if (unconditional > 1) {
    report("You cannot have more than one unconditional 'Return Data' action");
  } else if (!unconditional && fields.some((field) => !field.optional)) {
    report("This workflow must end with a unconditional 'Return Data' action");
  }
}

/** The name and the parameters of an exposed workflow are parts of addresses. */
function check_address(event: GenericEvent, report: Report): void {
  const tell = (problem: string) => report(`${event.E.display?.(event)} - the ${problem}`);
  const name: string = event.get_static_property('wf_name') ?? '';
  // An unset property counts as exposed; just an explicit false lifts the two rules on characters.
  // The rule against an empty name holds either way.
  const exposed = event.get_static_property('expose') !== false;
  const in_api = 'since it can be used via the Workflow API';
  if (!name) tell('API workflow name should not be empty');
  else if (exposed && /\s/.test(name)) {
    tell(`API workflow name should not have any spaces, ${in_api}`);
  } else if (exposed && encodeURIComponent(name) !== name) {
    // A name passes if encoding leaves it as it is: "get-user_1" does, while "a/b" turns into
    // "a%2Fb" and is reported. White space is tested earlier because it would also fail here, with
    // a vaguer message.
    tell(`API workflow should not contain illegal characters, ${in_api}`);
  }
  for (const { param_name } of event.get_custom_parameters()) {
    const trimmed = param_name?.trim();
    // A missing name gives undefined on both sides and so no report.
    if (trimmed !== param_name) tell(`parameter ${trimmed} has some spaces around it`);
  }
}

const checks: Record<string, (event: GenericEvent, report: Report) => void> = {
  CustomEvent: check_returns,
  APIEvent: check_address,
};

/** For the editor's start. */
export function add_editor_half(): void {
  for (const [type, definition] of Object.entries(core_events)) {
    const half: Partial<EventDefinition> = {
      fields: () => own(rows, type)?.() ?? [],
      get_field_metadata: () => own(metadata, type) ?? {},
      check_for_errors: (event, report) => own(checks, type)?.(event, report),
    };
    // This changes the shared definition objects in place, so whoever already holds one sees the
    // new members as well.
    Object.assign(definition, half);
  }
}
