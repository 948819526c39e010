import { get_call } from '@/core/core_datasources/utilities/core_ds_api_utilities';
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { is_element_visible } from '@/lang/evaluation/element_ancestors';
import type { DataSource } from '@/lang/expressions/DataSource';
import type { Expression } from '@/lang/expressions/Expression';
import { is_list, list_element_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { type AppNode, is } from '@/lang/nodes';
import type { Action } from '@/lang/workflow/Action';
import { first_language } from '@/languages';
import { own } from '@/u/shared/k_object';
import type { Report } from './check_fields.ts';

/* What an author chooses from his own app: he may have to do it yet, or have deleted it since. */

type Id = string;

const is_there = (node: AppNode | null | undefined) => !!node?.exists();

function is_type(id: Id): boolean {
  const type = ktypes.get(is_list(id) ? list_element_type(id) : id);
  const made = type.custom_type() ?? type.option_set();
  return made ? made.exists() && !made.deleted() : !type.is_missing();
}

/** Of a set that is gone nothing more has to be said. */
function is_option(id: Id, source: AuthorValue): boolean {
  const set = ktypes.get(source.get_static_property('option_set') ?? '').option_set();
  const option = set?.exists() && set.value(id);
  return !option || (option.exists() && !option.deleted());
}

/** In the app's first language, which stands in for those that lack it. */
const is_text = (id: Id) =>
  !!appquery.app().get_public_setting(`text.${first_language()}.USER_TEXTS.${id}`);

const element = ['element', (id: Id) => is_there(appquery.element(id))] as const;
const data_type = ['data type', is_type] as const;
const workflow = ['workflow', (id: Id) => is_there(appquery.event(id))] as const;

type Choice = readonly [what: string, is_there: (id: Id, node: AuthorValue) => boolean];

export const CHOICES: Record<string, Choice> = {
  element_id: element,
  target_view: ['view', (id) => is_there(appquery.element(id))],
  custom_event: workflow,
  api_event: workflow,
  recurring_event: workflow,
  thing_type: data_type,
  type_to_find: data_type,
  type_to_change: data_type,
  type_to_copy: data_type,
  type_to_delete: data_type,
  group_type: data_type,
  option_set: data_type,
  page_item_type: data_type,
  provider: ['API call', (id) => !!get_call(id)],
  option_value: ['option', is_option],
  text_id: ['text', is_text],
  action_id: ['step', (id) => is_there(appquery.action(id))],
  custom_id: ['reusable element', (id) => is_there(appquery.custom_definition(id))],
};

interface Chooser {
  get_static_property(name: string): AuthorValue;
}

/** Tells of each choice that leads nowhere any more. */
export function check_choices(node: Chooser, report: (what: string) => void): void {
  for (const [name, [what, is_there]] of Object.entries(CHOICES)) {
    const chosen = node.get_static_property(name);
    if (typeof chosen === 'string' && chosen && !is_there(chosen, node)) report(what);
  }
}

/**
 * Of what stands elsewhere nothing can be read here, and nothing changed: often it was meant for the page from
 * which this was pasted.
 */
export function check_reach(node: DataSource | Action, report: Report): void {
  const target = appquery.element(node.get_static_property('element_id') ?? '');
  if (target?.exists() && !can_reach(node, target)) {
    report(`${target.get_name()} can't be reached from here`);
  }
  const event = appquery.event(node.get_static_property('custom_event') ?? '');
  if (!event?.exists() || !is(node, 'Action') || node.type() === OF_REUSABLE) return;
  if (event.root()?.id() !== node.root()?.id()) report('Its workflow is one of another page');
}

const OF_REUSABLE = 'TriggerCustomEventFromReusable';

/** Some actions lead to other pages. */
function can_reach(node: DataSource | Action, target: GenericElement): boolean {
  if (!is(node, 'Action')) return is_element_visible(target, node.context_element());
  const { validate } = node.get_field_metadata()?.element_id ?? {};
  return !validate || validate(target.id());
}

/** A phone leaves to the server what it can't read itself, and has no connection everywhere. */
export function check_connection(action: Action, report: Report): void {
  const event = action.event();
  const follows_tap = ['ButtonClicked', 'CustomEvent'].includes(event.type());
  const is_of_server = action.can_fall_back_to_server() && action.asks_server();
  if (!follows_tap || !is_of_server || !action.root()?.is_mobile()) return;
  if (wants_connection(event.condition())) return;
  report(
    'without a connection nobody sees what this does, since it holds a search: have an element show what that finds, and ask the element, or have the workflow run only while there is a connection',
  );
}

/** Whether the condition holds only while there is one. */
const wants_connection = (condition: Expression): boolean =>
  [condition, ...condition.find_expressions()].some(
    (part) =>
      is(part, 'DataSource') &&
      part.get_static_property('name') === 'IsOffline' &&
      part.json.child('next').text('name') === 'is_false',
  );

/** Pasted from elsewhere, an action may be one that the page, the view or the server doesn't know. */
export function check_place(action: Action, report: Report): void {
  const { condition, not_api } = action.A;
  const root = action.root() as Root | null;
  const is_backend = root?.type() === 'API';
  if (is_backend && not_api) report(`${action.display()}: backend workflows can't do this`);
  if (!root || is_backend || !condition || condition(root)) return;
  report(`${action.display()}: ${root.is_mobile() ? 'views' : 'web pages'} can't do this`);
}

/** A mail for a new password leads to a page or a view of the app. An author may mail a link of his own. */
export function check_way_back(action: Action, report: Report): void {
  if (
    action.type() !== 'SendPasswordResetEmail' ||
    !action.property('just_make_token').is_empty()
  ) {
    return;
  }
  const { reset_password } = appquery.app().get_public_setting('built_in_mobile_views') ?? {};
  const roots = appquery.pages();
  if (roots.some((root) => root.name() === 'reset_pw' || root.id() === reset_password)) return;
  report(
    `${action.display()}: its link leads nowhere, and whoever has forgotten his password is locked out: name a page “reset_pw”, or a view “reset_password” in the setting “built_in_mobile_views”`,
  );
}

/** Without them an action does nothing. */
const NEEDED: Record<string, string> = {
  thing_type: 'a data type',
  type_to_change: 'a data type',
  type_to_copy: 'a data type',
  type_to_delete: 'a data type',
  custom_event: 'a workflow',
  recurring_event: 'a workflow',
  to_change: 'what to change',
  to_delete: 'what to delete',
  to_copy: 'what to copy',
  element_id: 'an element',
  to: 'whom to write to',
  url: 'an address',
};
const OF_ACCOUNT = { email: 'an email address', password: 'a password' };
const NEEDED_FOR: Record<string, Record<string, string>> = {
  LogIn: OF_ACCOUNT,
  SignUp: OF_ACCOUNT,
  MobileNavigate: { element_id: 'a view' },
  MobileNavigateToTab: { element_id: 'a view' },
  ChangePage: { element_id: 'a page' },
};

/** What a plugin asks for, its maker knows. The way to a page may be told otherwise. */
const may_do_without = (action: Action) =>
  action.A.is_plugin ||
  action.type() === 'WebBrowserLogin' ||
  (action.type() === 'ChangePage' && !action.property('dynamic_page_name').is_empty());

/** What an action works on is its first field. */
export function check_needs(action: Action, report: Report): void {
  const { field_names } = action.A;
  if (field_names === 'DETECT' || may_do_without(action)) return;
  const needed: Record<string, string> = { ...NEEDED, ...NEEDED_FOR[action.type()] };
  for (const [at, [name, field]] of Object.entries(field_names).entries()) {
    const is_first = at === 0 && !field.optional && !('default' in field);
    const what = own(needed, name) ?? (is_first && `its “${name.replaceAll('_', ' ')}”`);
    if (what && action.property(name).is_empty()) report(`${action.display()}: choose ${what}`);
  }
}
