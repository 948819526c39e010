/*
 * Answers questions about the running app, its page and its device by name, from one table of
 * readers. get_page_data looks the name up, checks its flags against the context and only then
 * calls the reader. Where phone, browser and server have different sources, the reader picks one
 * at each call, and a server may answer from the frozen state in the context. The names offered to
 * authors come from the same table, so a new entry is offered too unless a flag or a rule in
 * `offered` holds it back.
 */
import type { ElementInstance } from '@/core/element_instance';
import { read_present } from '@/db/readers/thing_fields';
import { get_current_geographic_position } from '@/geolocation/current_position';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { isLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { Box } from '@/u/shared/async/autorun';
import { FakeKey } from '@/u/shared/async/k_async';
import { timestamp } from '@/u/shared/dates';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { on_native_app, on_server } from '@/u/shared/run_environment';
import { evaluate_property } from './element_eval';
import type { Instance } from './instance';
import { HAS_GRANTED_LOCATION_PERMISSIONS } from './page_data_constants';
import { PageData } from './state_keys';
import { read_today } from './today';

/** On the phone each page has a width of its own; a web page sets the window's. */
export const page_width: AuthorValue = on_native_app()
  ? (page?: Instance) => page?.state('current_width') ?? 0
  : Box(on_server() ? null : window.innerWidth);
/** Set by web pages as they scroll. */
export const page_current_scroll_position = Box(0);
/** Whether the user is in the middle of typing into an input. */
export const input_focused = Box(false);

type Read = (context: EvalContext) => AuthorValue;

/** A fact about the running app, its page or its device. */
interface PageDatum {
  /**
   * Runs at each request, so the app is looked up when the value is asked for and not while the
   * table is built.
   */
  read: Read;
  /**
   * Left out for texts: get_page_data_type falls back to 'text'.
   */
  ktype_id?: string;
  /** Also in workflows without a page. */
  in_api?: true;
  /** Also while a server writes the page. */
  in_page_html?: true;
  /** For web pages themselves: offered to nobody who composes an expression. */
  not_offered?: true;
}

/**
 * Undefined when the context has no element, so readers have to cope without a page.
 */
const page_of = ({ element }: EvalContext): ElementInstance | undefined => element?.root_instance();

/** A server knows of the page what the phone told it. */
const by_runtime = (read: Record<'phone' | 'web' | 'server', Read>): Read => {
  // The server is asked about first, so neither of the other two readers runs there.
  return (context) => {
    if (on_server()) return read.server(context);
    return (on_native_app() ? read.phone : read.web)(context);
  };
};
/**
 * Undefined, not an error, when there is no frozen state or it lacks the name.
 */
const told_by_phone =
  (name: string): Read =>
  ({ frozen_state }) =>
    (frozen_state as AuthorValue)?.other_data?.[name];

function page_flag(name: string, here: Read, otherwise: boolean): PageDatum {
  const server: Read = ({ frozen_state }) => {
    // The key is looked for before its value is read, so that a stored false survives: a frozen
    // false for 'Page Loaded (Entire)' stays false, and only a missing key gives `otherwise`, here
    // true.
    const key = PageData(name) as string;
    return frozen_state?.has_key(key) ? frozen_state.get(key) : otherwise;
  };
  return { ktype_id: 'boolean', read: by_runtime({ phone: here, web: here, server }) };
}

const is_loaded =
  (entirely: boolean): Read =>
  (context) => {
    const { element } = or_throw();
    return element.page_done_loading(page_of(context) ?? element.get_page(), entirely);
  };

/**
 * Stored expressions refer to these keys by name, so a renamed key makes get_page_data throw for
 * the expressions that still use the old one.
 */
const page_data: Record<string, PageDatum> = {
  'Website Home': {
    in_api: true,
    in_page_html: true,
    read: () => or_throw().location.get_server_base({ canonicalizeLiveVersion: true }),
  },
  'This Url': { read: () => or_throw().location.my_location() },
  CurrentLanguage: { in_api: true, read: () => or_throw().app_language() },
  'Current Page Name': { in_page_html: true, read: current_page_name },
  'Current View Title': {
    in_page_html: true,
    read: (context) => evaluate_property(page_of(context), 'title'),
  },
  'Can Update Via Refresh': {
    ktype_id: 'boolean',
    read: (context) => page_of(context)?.state('can_update_via_refresh'),
  },
  [HAS_GRANTED_LOCATION_PERMISSIONS]: {
    ktype_id: 'boolean',
    read: by_runtime({
      phone: () => or_throw().native_bridge.getForegroundLocationPermissions(),
      web: () => null,
      server: () => null,
    }),
  },
  'Website Admin Email': { in_api: true, read: () => or_throw().app().admin_email() },
  'Current Date/Time': { ktype_id: 'date', in_api: true, read: moment_of },
  'Current Position': {
    ktype_id: 'geographic_address',
    read: by_runtime({
      phone: () => or_throw().native_bridge.getCurrentLocationIfPermitted(),
      web: get_current_geographic_position,
      server: told_by_phone('Current Position'),
    }),
  },
  'Current Page Width': {
    ktype_id: 'number',
    read: by_runtime({
      // The phone's form needs the page, and gives 0 without one or before its width is set.
      phone: (context) => page_width(page_of(context)),
      web: () => page_width(),
      server: told_by_phone('Current Page Width'),
    }),
  },
  'Current Page Scrolling Position': {
    ktype_id: 'number',
    read: by_runtime({
      phone: () => page_current_scroll_position(),
      // Calling the box inside the evaluation ties the two together, so a new position has it
      // evaluated again.
      web: () => page_current_scroll_position(),
      server: told_by_phone('Current Page Scroll Position'),
    }),
  },
  'Page Loaded Above Fold': page_flag('Page Loaded Above Fold', is_loaded(false), true),
  'Page Loaded (Entire)': page_flag('Page Loaded (Entire)', is_loaded(true), true),
  AppIsTest: {
    ktype_id: 'boolean',
    in_api: true,
    in_page_html: true,
    read: () => !isLiveVersion(or_throw().app_version()),
  },
  AppVersion: { in_api: true, read: () => or_throw().app().app_version() },
  IsOffline: page_flag('IsOffline', () => !or_throw().location.is_online(), false),
  'Is Reset Password Token Valid': { ktype_id: 'boolean', not_offered: true, read: () => null },
};

export function get_page_data(name: string, context: EvalContext): AuthorValue {
  // Only the table's own keys count; otherwise 'constructor' would find what every object
  // inherits.
  const datum = own(page_data, name);
  // An unknown name has no flags either, so in an API context it fails here and never reaches the
  // 'unrecognized' error below.
  if (context.is_api && !datum?.in_api) {
    throw new UnexpectedError(`calling a PageData datasource in API invalid: ${name}`);
  }
  if (context.in_pageservice && !datum?.in_page_html) {
    throw new OwnerError('Datasource not allowed in page', {
      display: `Calling a data source invalid when generating the page HTML: ${name}`,
    });
  }
  if (!datum) throw new UnexpectedError(`unrecognized: ${name}`);
  return datum.read(context);
}

/**
 * Unlike get_page_data it doesn't throw for an unknown name, which gets 'text'.
 */
export const get_page_data_type = (name: string): string =>
  own(page_data, name)?.ktype_id ?? 'text';

function current_page_name({ datasources }: EvalContext): string {
  const location_page = or_throw().location.get_page();
  const context_page = datasources?.page_name?.();
  // The location's page is the answer and the context's only a check on it: a missing or empty
  // name passes, but 'Shop' against 'Home' throws.
  if (context_page && context_page !== location_page) {
    throw new UnexpectedError('PAGE DISCREPANCY', { context_page, location_page });
  }
  return location_page;
}

/** All that is evaluated in one context sees the same moment, the server included. */
function moment_of(context: EvalContext): Date {
  // Both are read before the kept moment is returned, so that an evaluation which finds one
  // already set still depends on them.
  read_present();
  read_today();
  // Later reads in this context get this same Date object, so callers must not change it in place.
  context._current_date_time ??= new Date(timestamp());
  return context._current_date_time;
}

// For the editor, which offers the names to the author of an expression.

export const get_all_data_names = (): string[] =>
  Object.keys(page_data).filter((name) => !page_data[name]?.not_offered);

/** Names that only some expressions may use; all others may use the rest. */
const offered: Record<string, (owner: Owner) => boolean> = {
  'Current Page Name': ({ root }) => root?.type() === 'CustomDefinition',
  'Current View Title': ({ root, element, owner_type }) =>
    !!root?.is_mobile() && element.type() !== 'Page' && owner_type !== 'Workflow',
  'Can Update Via Refresh': ({ root }) => {
    const views = or_throw().app().get_public_setting('built_in_mobile_views');
    // Without such a setting the id is compared with undefined, and the name is not offered.
    return !!root && root.id() === views?.update_app;
  },
  [HAS_GRANTED_LOCATION_PERMISSIONS]: ({ root }) => !!root?.is_mobile(),
};

interface Owner {
  owner_type: string;
  element: AuthorValue;
  root: AuthorValue;
}

export function get_page_data_names(owner: {
  owner_type: string;
  owner_node: AuthorValue;
}): string[] {
  // Decided before the owner's node is touched, and by the in_api flag alone; the rules in
  // `offered` aren't asked.
  if (owner.owner_type === 'BackendWorkflow') {
    return get_all_data_names().filter((name) => page_data[name]?.in_api);
  }
  const element = owner.owner_node.context_element();
  const of_owner = { owner_type: owner.owner_type, element, root: element?.root() };
  // A name without a rule gives undefined and is offered; a rule's false is kept, because ??
  // replaces only null and undefined.
  return get_all_data_names().filter((name) => offered[name]?.(of_owner) ?? true);
}

/** Nothing has to be loaded first. */
export const get_page_data_ready_key = () => FakeKey();
