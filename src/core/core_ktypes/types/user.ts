/*
 * Builds the user type from the app's custom type "user" and adds operators for the account, the
 * login state, outside services and devices. `operator` makes most of them and settles what
 * happens without a user, so their readers can rely on having one. A visitor who isn't logged in
 * may still be a user object, with the id `NO_USER`, and is handled by the readers themselves.
 * `user_additional_messages` returns the operators together with their order in the list, and is
 * passed on as a function.
 */
import { NO_USER } from '@/constants/db';
import { run_call } from '@/core/core_datasources/utilities/core_ds_api_utilities';
import { create_custom_ktype } from '@/core/core_ktypes/utilities/custom_ktype';
import type { KtypeBuilder } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { PublicSetting } from '@/lang/contracts/settings';
import type { AuthorValue } from '@/lang/contracts/values';
import { list_type, static_type } from '@/lang/ktype_ids';
import type { CustomType } from '@/lang/types/CustomType';
import { or_throw } from '@/lib';
import { get_user_calls } from '@/services';
import { pushNotificationsEnabled } from '@/shared/query_feature_flags';

const DEVICE = static_type('device');

type Read = (user: AuthorValue) => unknown;

/** An operator that gives the null value of its type when there is no user. */
function operator(
  description: MessageSpec['description'],
  ret_ktype: string,
  read: Read,
  section = 'Other Operators',
): MessageSpec {
  return {
    description,
    section,
    ret_ktype,
    // Written as a method, not an arrow, because the null value comes from the message that `this`
    // refers to.
    fn(user) {
      return user ? read(user) : this.ret_ktype_null();
    },
  };
}

/**
 * Walks down from "authentication" one name at a time and reads the value at the end: the path
 * "2fa", "has_codes" reads authentication, 2fa, has_codes.
 */
const account = (user: AuthorValue, ...path: string[]): AuthorValue =>
  path.reduce((place, name) => place.child(name), user.child('authentication')).get();

/**
 * Such a user is an object and so passes the check in `operator`; what needs an account has to ask
 * this separately.
 */
const is_visitor = (user: AuthorValue) => user._id() === NO_USER;

/** What only users whose app asks for it have, in the editor's list. */
const hidden_unless = (setting: PublicSetting) => ({
  no_composer: !or_throw().app().get_public_setting(setting),
});

/**
 * A visitor gets null, as the question doesn't apply. For others the flag is compared with the
 * text "true", so a flag that isn't there counts as false.
 */
const second_factor = (description: string, flag: string): MessageSpec => ({
  ...operator(description, 'boolean', (user) =>
    is_visitor(user) ? null : account(user, '2fa', flag) === 'true',
  ),
  ...hidden_unless('twofa_auth'),
});

/**
 * A function because its entries depend on the current app's settings and on the registered calls.
 * It also uses `ask` and `devices_of`, constants declared further down, which are initialised by
 * the time it is called.
 */
function user_messages(): Record<string, MessageSpec> {
  return {
    email: {
      ...operator("'s email", 'text', () => undefined, 'Data Fields'),
      public_for_plugins: true,
      // Replaces the reader given to `operator` above, which serves as a placeholder. Without a
      // user, or without an address, the result is an empty text.
      fn: (user) => user?.get_email() ?? '',
    },
    logged_in: {
      ...operator(
        (node, options) =>
          is_about_current_user(node, options) || is_rule_for_current_user(options)
            ? ' is logged in'
            : ' has an account',
        'sys.bool',
        (user) => user.is_logged_in(),
      ),
      is_lookup: 'user_signed_up',
    },
    not_logged_in: operator(
      (node, options) =>
        is_about_current_user(node, options) ? ' is logged out' : " doesn't have an account",
      'sys.bool',
      (user) => !user.is_logged_in(),
    ),
    ...Object.fromEntries([...get_user_calls()].map(([name, call]) => [name, ask(call)])),
    email_confirmed: operator(
      "'s email confirmed",
      'boolean',
      (user) => [true, 'true'].includes(account(user, 'email', 'email_confirmed')),
      'Data Fields',
    ),
    uses_pw: operator(' uses password', 'boolean', (user) => !!account(user, 'email', 'email')),
    uses_2fa: second_factor(' uses 2FA', 'uses_2fa'),
    has_2fa_backup: second_factor(' has 2FA backup codes', 'has_codes'),
    is_using_cookies: {
      ...operator(' is using cookies', 'boolean', (user) => !is_visitor(user)),
      ...hidden_unless('cookie_opt_in'),
    },
    devices: operator("'s devices", list_type(DEVICE), devices_of, 'Data Fields'),
  };
}

/**
 * Searches for the devices whose `current_user` is the given user, rather than reading a list from
 * the user.
 */
const devices_of = (user: AuthorValue) =>
  or_throw()
    .db_instance()
    .find(
      DEVICE,
      [{ key: 'current_user', constraint_type: 'equals', value: user }],
      [],
      '<no node>',
    );

/** An operator that asks an outside service about the user. */
const ask = (call: AuthorValue): MessageSpec => ({
  description: `'s ${call.display()}`,
  section: 'Data Fields',
  ret_ktype: call.get_ktype_id(),
  field_names: { ...call.parameters, element_id: {} },
  // Such a call tells only of whoever is logged in.
  hidden: (node) => !!call.is_reflective && !is_current_user(node),
  // Without a user the service isn't called at all; the null value of the call's type is returned.
  // The method form keeps `this` usable for that.
  fn(user, _arg, properties, stored, context) {
    return user ? run_call(call, user, properties, stored, context) : this.ret_ktype_null();
  },
});

/**
 * The optional calls make a missing node, or one without a `type` method, count as not the current
 * user. A reflective call is therefore hidden when no node is given.
 */
const is_current_user = (node: AuthorValue): boolean => node?.type?.() === 'CurrentUser';

/**
 * The parent may be known through the node or through the options alone, so either is enough.
 */
const is_about_current_user = (node: AuthorValue, options: AuthorValue): boolean =>
  is_current_user(node?.parent_expression?.()) || is_current_user(options?.parent_node);

/** A privacy rule may compare with the current user: "This User is Current User". */
function is_rule_for_current_user(options: AuthorValue): boolean {
  const condition = options?.parent_node?.json?.child('condition').raw();
  // The condition may be the current user and nothing more; with a `next` it goes on to something
  // else and has to be followed below.
  if (condition?.type === 'CurrentUser' && !condition.next) return true;
  // Follows the chain to its last message and looks at that one's argument. For "This User is
  // Current User" the walk goes from the user to "is", whose argument has the type CurrentUser, so
  // the answer is true.
  let last = condition;
  while (last?.next) {
    last = last.next;
    // When the last message has an argument that is a chain itself, the walk goes on inside it, so
    // a comparison on the right of an "and" is found too.
    if (!last.next && last.args?.next) last = last.args;
  }
  return last?.args?.type === 'CurrentUser';
}

/**
 * These names head the order with high priority, followed by the outside calls.
 */
const AFTER_FIELDS = ['email'];
const LAST = [
  'email_confirmed',
  'logged_in',
  'not_logged_in',
  'uses_pw',
  'uses_2fa',
  'has_2fa_backup',
  'is_using_cookies',
];

export function user_additional_messages(): [
  messages: Record<string, MessageSpec>,
  message_order: Array<{ value: string; high_priority: boolean }>,
] {
  // The calls follow in the order of their map.
  const first = [...AFTER_FIELDS, ...get_user_calls().keys()];
  // The flag decides whether "devices" has a place in the order; the operator itself is in the
  // table either way.
  const last = pushNotificationsEnabled() ? [...LAST, 'devices'] : LAST;
  const placed = (names: string[], high_priority: boolean) =>
    names.map((value) => ({ value, high_priority }));
  return [user_messages(), [...placed(first, true), ...placed(last, false)]];
}

/** Users sign up by themselves. */
export const user_remove_messages = (): string[] => ['Created By'];

/**
 * A builder rather than a finished type, because the app and its custom type must be there when it
 * runs.
 */
const user: KtypeBuilder = () =>
  create_custom_ktype('user', or_throw().app().custom_type('user') as CustomType, {
    extra: user_additional_messages,
    removed: user_remove_messages,
  });
export default user;
