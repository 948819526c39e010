/*
 * Gives the built-in actions their side for the editor: a caption, a panel of fields with
 * metadata, and a check for errors. The tables of checks, captions and panels are keyed by action
 * type, and a type that a table lacks falls back to a default. add_editor_half joins them with the
 * definitions and writes the results back into the shared core_actions, so the editor has to call
 * it before it reads captions or panels from there.
 */
import { EditorType } from '@/constants/editor_types';
import { ViewType } from '@/constants/mobile_views';
import { actionParametersField } from '@/core/core_elements/shared/custom_parameter_rows';
import { globalBarHasTabItem } from '@/core/core_elements/shared/tab_bar_utils';
import { add_parameters_to_link } from '@/core/shared_fields';
import { add_parameters_to_link as link_metadata } from '@/core/shared_fields_metadata';
import { oauth_providers } from '@/editor/dropdown_sets';
import { editor_lib } from '@/editor/host';
import { appquery } from '@/lang/appquery';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { Page } from '@/lang/elements/Page';
import * as ktypes from '@/lang/ktypes';
import type { Action } from '@/lang/workflow/Action';
import { info } from '@/logger';
import { get_oauth_authenticator } from '@/services';
import { own } from '@/u/shared/k_object';
import core_actions, { type OfActions } from '.';
import { getDevicePermission } from './utilities/device_permissions_utilities';
import { get_element_id_field, get_element_id_field_metadata } from './utilities/element_field';
import { APIEvent_param_prefix } from './utilities/generic_actions_utilities';
import { scheduled_event } from './utilities/scheduled_event';
import { is_fixed_rg } from './utilities/shown_data';

/* What the editor asks of the built-in actions. */

type Report = (message: string) => void;
/**
 * A check tells its findings through report and returns nothing; silence means that it found none.
 */
type Check = (action: Action, report: Report) => void;

/**
 * Tells actions that no condition can hold back from those that may be skipped.
 */
const is_unconditional = (action: Action) => action.property('condition').is_empty();

/**
 * Builds a check that wants all the named permissions: with the camera allowed but not the
 * microphone, it reports. They are looked up when the check runs, not when the table is built, so
 * a changed setting counts the next time.
 */
const permitted =
  (permissions: string[], message: string): Check =>
  (_action, report) => {
    if (!permissions.every(getDevicePermission)) report(message);
  };

/** The element has to understand what the action tells it. */
const tells =
  (message: string): Check =>
  (action, report) => {
    const element = action.my_element();
    // A missing element is passed over here, as this check is about the element's type alone.
    if (!element?.exists() || element.get_messages().includes(message)) return;
    report(`${action.display()}: ${element.get_name()} is of a type that this action can't change`);
  };

/**
 * Answers with a condition don't count, since several of them may stand for different cases: one
 * plain answer beside two conditional ones passes. The check runs for each such action, so two
 * plain answers are reported at both.
 */
function only_one_answer(action: Action, report: Report): void {
  const answers = action.event().actions('APIReturnData').filter(is_unconditional);
  if (answers.length > 1) {
    report("You should use only one 'Return data from API' action per API workflow");
  }
}

function ends_workflow(action: Action, report: Report): void {
  // A conditional end may let the workflow go on, and a last action has nothing after it to cut
  // off.
  if (!is_unconditional(action) || !action.next()) return;
  const event = action.event();
  if (event.returnFields().length) {
    report("Unconditional 'Return Data' actions must be at the end of the workflow");
  } else {
    // With no fields to return, the early end is logged and the author gets no report.
    const ids = { action_id: action.id(), event_id: event.id() };
    info('TerminateWorkflow action not at end', { ...ids, position: action.json.name() });
  }
}

function can_scroll(action: Action, report: Report): void {
  const root = action.root();
  // A root without get_static_property can't tell its view type, so it is passed over.
  if (!root?.is_mobile() || !('get_static_property' in root)) return;
  if (root.get_static_property('view_type') === ViewType.NOT_SCROLLABLE) {
    report('Scroll to: cannot use this action on a view that is not scrollable');
  }
}

/**
 * Stands beside the check for 'scroll_to': a list may understand that message and still have a
 * layout that rules scrolling out.
 */
function has_more_entries(action: Action, report: Report): void {
  const list = action.my_element();
  if (!list?.exists() || !is_fixed_rg(list)) return;
  report(
    `${action.display()}: ${list.get_name()} has a 'Fixed number of cells' layout and can't be scrolled to.`,
  );
}

/** The server makes the appointment from what the properties tell, when nobody looks. */
function can_be_scheduled(action: Action, report: Report): void {
  const event = scheduled_event(action);
  if (!event) {
    report(`${action.display()}: the API workflow should not be empty`);
    return;
  }
  // Each parameter of the event is matched with the action's property named by the prefix and the
  // parameter's id.
  for (const { param_id, param_name, optional, ktype_id } of event.get_custom_parameters()) {
    const given = action.property(APIEvent_param_prefix + param_id);
    const [expected, actual] = [ktypes.get(ktype_id), given.get_eval_value()];
    const start = `${action.display()}: the parameter ${param_name} should`;
    if (given.is_empty()) {
      // An empty value is never compared by type; it is reported unless the parameter is optional.
      if (!optional) report(`${start} not be empty`);
    } else if (!expected.matches(actual)) {
      report(`${start} be of type ${expected.display()}, not ${actual.display_for_issue()}`);
    }
  }
}

const location = ['location_services'];

/**
 * The checks of one type run in the order of its list, and each may report for itself.
 */
const checks: OfActions<Check[]> = {
  LaunchImageLibrary: [
    permitted(
      ['photo_library_access'],
      'Open camera library workflow requires photo library access permission. Turn this permission on in mobile settings or delete the workflow.',
    ),
  ],
  LaunchCamera: [
    permitted(
      ['camera_access', 'microphone_access'],
      'Open camera workflow requires camera and microphone access permissions. Turn these permissions on in mobile settings or delete the workflow.',
    ),
  ],
  RequestLocationPermissions: [
    permitted(
      location,
      'Request location permissions workflow requires location services permission. Turn this permission on in mobile settings or delete the workflow.',
    ),
  ],
  GetCurrentLocation: [
    permitted(
      location,
      'Get current location workflow requires location services permission. Turn this permissions on in mobile settings or delete the workflow.',
    ),
  ],
  APIReturnData: [only_one_answer],
  ScheduleAPIEvent: [can_be_scheduled],
  ScheduleAPIEventOnList: [can_be_scheduled],
  TerminateWorkflow: [ends_workflow],
  ScrollToElement: [can_scroll],
  SetFocusToElement: [tells('set_focus')],
  DisplayGroupData: [tells('set_group_data')],
  ResetGroup: [tells('reset_group')],
  DisplayListData: [tells('set_list_data')],
  ListClear: [tells('clear_list')],
  ListShowNext: [tells('show_next')],
  ListShowPrevious: [tells('show_previous')],
  ListGoToPage: [tells('go_to_page')],
  ScrollToListEntry: [tells('scroll_to'), has_more_entries],
  AlertShowMessage: [tells('show_alert')],
  DisplayMapMarkerData: [tells('set_marker_data')],
  SetCurrentMapMarker: [tells('set_marker_selection')],
  ClearMapMarkers: [tells('clear_marker_data')],
  MapAdjustZoom: [tells('map_adjust_zoom')],
};

/** Where the words of the type's name don't tell. */
const captions: OfActions<string> = {
  Generate2FAQRCode: 'Generate 2FA QR code',
  Validate2FAToken: 'Validate 2FA token',
  Check2FAToken: 'Check 2FA token',
  Disable2FA: 'Disable 2FA',
  OAuthLogin: 'OAuth login',
  PauseWFClient: 'Pause before next action',
};

/** "SetCustomState" is "Set custom state"; "OpenURL" is "Open URL". */
function caption_of(type: string): string {
  // Cuts where a small letter meets a capital, and before the last capital of a run when a small
  // letter follows. "APIReturnData" gives API, Return, Data. A digit makes no border:
  // "Generate2FAQRCode" would give "Generate2FAQR" and "Code", which is why such types have
  // entries in captions.
  const words = type.split(/(?<=[a-z])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])/);
  // The first word keeps its form, and so do later words all in capitals; "APIReturnData" becomes
  // "API return data".
  const in_text = (word: string, at: number) =>
    at && word !== word.toUpperCase() ? word.toLowerCase() : word;
  return own(captions, type) ?? words.map(in_text).join(' ');
}

/**
 * Decides who gets the plain element panel; field_names need not be an object, hence the test of
 * its type.
 */
const names_element = ({ field_names }: ActionDefinition) =>
  typeof field_names === 'object' && Object.hasOwn(field_names, 'element_id');

/**
 * Reads the provider that is chosen at this moment. The callers allow for there being no
 * authenticator.
 */
const login_of = (action: Action) =>
  get_oauth_authenticator(action.get_static_property('oauth_provider'));

/**
 * Both halves are required, so that a panel can't show fields without describing them.
 */
type Panel = Required<Pick<ActionDefinition, 'fields' | 'get_field_metadata'>>;

/**
 * The default for actions that name an element and have no panel of their own.
 */
const element_panel: Panel = {
  fields: (action) => [get_element_id_field(action)],
  get_field_metadata: get_element_id_field_metadata,
};

/** Of an action that leads to a page or view, with what it takes along. */
const way_to = (may_lead_to: (page: Page) => boolean, taken_along: Partial<Panel> = {}): Panel => {
  // A function and not a ready table: the panels are built when this module loads, while the pages
  // are read at each use. A page added or renamed later therefore shows up under its present name.
  const names = () =>
    Object.fromEntries(
      appquery
        .app()
        .pages()
        .filter(may_lead_to)
        .map((page: Page) => [page.id(), page.name()]),
    );
  return {
    fields: (action) => [
      {
        name: 'element_id',
        caption: 'Destination',
        editor: EditorType.Dropdown,
        set: new (editor_lib().sets.get_set('Object'))(names()),
      },
      ...(taken_along.fields?.(action) ?? []),
    ],
    get_field_metadata: (action) => ({
      element_id: {
        caption: 'Destination',
        ktype_id: 'text',
        // Refuses the id of a page that is gone, or of one that may_lead_to leaves out, such as a
        // mobile view for ChangePage.
        validate: (id) => Object.hasOwn(names(), id),
      },
      ...taken_along.get_field_metadata?.(action),
    }),
  };
};

/**
 * The same options go to the fields and to their metadata, which keeps the two in step.
 */
const in_address = (options: { dont_keep_current_page_params?: boolean } = {}): Panel => ({
  fields: () => add_parameters_to_link(options),
  get_field_metadata: () => link_metadata(options),
});
const is_web_page = (page: Page) => !page.is_mobile();

/**
 * An entry here takes the place of element_panel, even where the action names an element_id.
 */
const panels: OfActions<Panel> = {
  ChangePage: way_to(is_web_page, in_address()),
  WebBrowserLogin: way_to(is_web_page, in_address({ dont_keep_current_page_params: true })),
  MobileNavigate: way_to((page) => page.is_mobile(), {
    fields: (action) => [actionParametersField(() => action.my_element())],
  }),
  MobileNavigateToTab: way_to((page) => globalBarHasTabItem(page.id() ?? '')),
  // Each service may ask for more on the way to its login.
  OAuthLogin: {
    // The list depends on the chosen provider: another choice brings other additional fields, and
    // no known provider brings none.
    fields: (action) => [
      {
        name: 'oauth_provider',
        caption: 'OAuth provider',
        editor: EditorType.Dropdown,
        set: oauth_providers(),
      },
      ...(login_of(action)?.get_additional_fields?.() ?? []),
    ],
    get_field_metadata: (action) => ({
      oauth_provider: {
        caption: 'OAuth provider',
        ktype_id: 'text',
        // The app's providers are asked at each validation, so one that has been removed from the
        // app no longer passes.
        validate: (provider) => appquery.app().get_oauth_providers().includes(provider),
      },
      ...login_of(action)?.get_additional_fields_metadata?.(),
    }),
  },
};

/** For the editor's start: loads all actions. */
export function add_editor_half(): void {
  for (const type of Object.keys(core_actions)) {
    const definition = core_actions[type] as ActionDefinition;
    const of_type = own(checks, type) ?? [];
    // The definition is spread last, so whatever an action brings itself wins over the caption,
    // panel and check made here. A type with neither a panel nor an element_id spreads false,
    // which adds nothing.
    core_actions[type] = {
      display: () => caption_of(type),
      ...(own(panels, type) ?? (names_element(definition) && element_panel)),
      // Callers learn of problems through report; the result is false whether or not something was
      // reported.
      check_for_errors(action, report) {
        for (const check of of_type) check(action, report);
        return false;
      },
      ...definition,
    };
  }
}
