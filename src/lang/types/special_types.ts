/*
 * Builds data types, fields and privacy roles that the platform itself defines, in the shape of
 * those an author makes, out of plain tables. The builders close over a table entry and make new
 * objects on every request, so compare results by name and not by identity. SPECIAL_TYPES is put
 * together once, when the module loads. The fields that come with an author's types are merged on
 * each call instead, because they depend on the type and on the app.
 */
import { SYSTEM_TYPE_IDS } from '@/constants/db';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object/members';

/** A built-in field, in the shape of a field that an author defined. */
export interface FakeField {
  name(): string;
  raw(): true;
  ktype(): string;
  exists(): true;
  /**
   * Undefined for a field whose record gives no display.
   */
  display(): string | undefined;
  deleted(): boolean;
}

/**
 * Has no name or id: a role is known only by its key in the table it came from.
 */
export interface FakePrivacyRole {
  get_permissions(): Record<string, AuthorValue>;
  condition(): { json: { raw(): AuthorValue }; get_eval_value(): KtypeObject };
}

/** A built-in data type, in the shape of a type that an author defined. */
export interface FakeType {
  exists(): true;
  id(): string;
  name(): string;
  field(name: string): FakeField;
  fields(): FakeField[];
  display(): string;
  privacy_roles(): FakePrivacyRole[];
  /**
   * Undefined for an unknown role, whereas field() gives an object for any name.
   */
  privacy_role(name: string): FakePrivacyRole | undefined;
  deleted(): false;
}

/** A field's type, alone or with what else is known of it. */
type FieldSpec = string | { value?: string; display?: string; deleted?: boolean };
type FieldTable = Record<string, FieldSpec>;
/**
 * A condition is either left out or false. Compare raw() with undefined to tell a role without a
 * condition from one whose condition is false, since both are falsy.
 */
type RoleTable = Record<string, { permissions: Record<string, AuthorValue>; condition?: false }>;

/**
 * A string is taken as the ktype, and the field's name becomes its display: ('email', 'text')
 * displays "email". A record is used just as it is, so { value: 'sys.uid' } has no display.
 * Without a spec the field still exists and displays its name, but ktype() gives undefined, which
 * is how an unknown field can be told.
 */
export function create_fake_field(name: string, spec?: FieldSpec): FakeField {
  const known =
    typeof spec === 'object' && spec ? spec : { value: spec, display: name, deleted: false };
  return {
    name: () => name,
    raw: () => true,
    ktype: () => known.value as string,
    exists: () => true,
    display: () => known.display,
    deleted: () => !!known.deleted,
  };
}

const create_fake_role = (role: RoleTable[string]): FakePrivacyRole => ({
  get_permissions: () => role.permissions,
  condition: () => ({
    json: { raw: () => role.condition },
    // Looked up when asked and not when the role is made, so building the tables at load time
    // doesn't call on the ktypes.
    get_eval_value: () => ktypes.get('sys.bool'),
  }),
});

/** Fields given as a record without a display are found by name but not listed. */
export function create_fake_type(
  name: string,
  fields: FieldTable,
  roles: RoleTable = {},
): FakeType {
  // In a Stripe order, 'amount' is listed as "Amount", while field('run_id') finds its ktype but
  // fields() leaves it out. An empty display would still be listed, as only undefined hides a
  // field.
  const is_listed = ([, spec]: [string, FieldSpec]) =>
    typeof spec === 'string' || spec.display !== undefined;
  return {
    exists: () => true,
    id: () => name,
    name: () => name,
    // No check for the key is made here, so a misspelt name gives a field without a ktype and not
    // an error.
    field: (key) => create_fake_field(key, own(fields, key)),
    fields: () =>
      Object.entries(fields)
        .filter(is_listed)
        .map(([key, spec]) => create_fake_field(key, spec)),
    display: () => name,
    privacy_roles: () => Object.values(roles).map(create_fake_role),
    privacy_role(key) {
      const role = own(roles, key);
      return role && create_fake_role(role);
    },
    deleted: () => false,
  };
}

/**
 * Leaving out the display is what hides the field; adding one here would list all fields made this
 * way.
 */
const hidden = (value: string): FieldSpec => ({ value });
const shown = (value: string, display: string): FieldSpec => ({ value, display });

/**
 * Spread first into both kinds of order, so an entry of the same name further down would replace
 * one of these.
 */
const order_fields: FieldTable = {
  run_id: hidden('sys.uid'),
  charge_user_id: hidden('sys.uid'),
  status: hidden('sys.uid'),
};

/**
 * Plain strings, so these fields are listed under their own names, such as "token_text". Two types
 * hold this same object, and a change made to it at run time would show in both.
 */
const email_token_fields: FieldTable = {
  used: 'boolean',
  user_id: 'custom',
  token_text: 'text',
  email: 'text',
};

/** Only the platform itself reads things of these types. */
const closed_roles: RoleTable = {
  everyone: { permissions: {} },
  no_one: { permissions: {}, condition: false },
};

/**
 * The two order types are given no roles, so their privacy_roles() is empty and privacy_role()
 * finds nothing. The others share closed_roles, in which neither role has any permission.
 */
export const SPECIAL_TYPES: FakeType[] = [
  create_fake_type(SYSTEM_TYPE_IDS.STRIPE_ORDER, {
    ...order_fields,
    amount: shown('number', 'Amount'),
    amount_received: shown('number', 'Amount Received (including coupons)'),
    app_fee: shown('number', 'Application Fee'),
    currency: shown('sys.uid', 'Currency'),
    StripeChargeID: shown('sys.uid', 'Charge Id'),
    captured: shown('boolean', 'Captured'),
    payment_intent_id: shown('text', 'Payment intent id'),
    description: shown('text', 'Order description'),
    charged_user_email: shown('sys.uid', 'Email of charged user'),
    product_name: shown('text', 'Product name'),
    image: shown('text', 'Product image'),
    statement_descriptor: shown('text', 'Statement descriptor'),
    charge_user_action_id: hidden('sys.uid'),
    charged_user_id: hidden('sys.uid'),
    charged_user: hidden('sys.uid'),
    payee_user: hidden('sys.uid'),
    authorize_only: hidden('boolean'),
    allow_promotion_codes: hidden('boolean'),
  }),
  create_fake_type(SYSTEM_TYPE_IDS.STRIPE_SUBSCRIPTION_ORDER, {
    ...order_fields,
    plan_id: shown('sys.uid', 'Plan id'),
    done: shown('boolean', 'Subscription was successful'),
    coupon_id: shown('sys.uid', 'Coupon id'),
    quantity: shown('number', 'Quantity'),
    trial_end: shown('date', 'Trial End'),
    tax_percent: shown('number', 'Tax percent'),
    user_id: hidden('sys.uid'),
    subscribe_id: hidden('sys.uid'),
    stringified_properties: hidden('sys.uid'),
  }),
  create_fake_type(SYSTEM_TYPE_IDS.PW_RESET, email_token_fields, closed_roles),
  create_fake_type(SYSTEM_TYPE_IDS.CONFIRMATION_EMAIL, email_token_fields, closed_roles),
  create_fake_type(
    SYSTEM_TYPE_IDS.MAGIC_LINK,
    {
      used: 'boolean',
      user_id: 'custom',
      email: 'text',
      validity_ms: 'number',
      spage_thing: 'text',
      fpage_thing: 'text',
      succ_page_name: 'text',
      fail_page_name: 'text',
      s_additional_parameters: 'text',
      f_additional_parameters: 'text',
      success_page: 'text',
      failure_page: 'text',
      stay_logged_in: 'boolean',
      token_text: 'text',
    },
    closed_roles,
  ),
  create_fake_type(
    SYSTEM_TYPE_IDS.IAP_TRANSACTION,
    {
      transaction_id: 'text',
      user_id: 'custom',
      expiry_or_renewal_date: 'date',
      auto_renewing: 'boolean',
      store: 'text',
      environment: 'text',
      price: 'number',
      store_product_id: 'text',
    },
    closed_roles,
  ),
];

/** Fields that every data type has. */
export const SPECIAL_ALL: FieldTable = {
  'Modified Date': 'date',
  'Created Date': 'date',
  'Created By': 'custom',
  Slug: 'text',
  recurring_scheduling: 'json',
};

/**
 * Added to the common fields only for the type named 'user'.
 */
const SPECIAL_USER: FieldTable = {
  StripeCustomerID: 'custom',
  stripeauthtoken: 'not_indexed',
  email: 'custom',
  user_signed_up: 'boolean',
};

/** Users of the platform's own main app. */
const SPECIAL_VANTOR_USER: FieldTable = { max_number_of_app: 'long' };

/** The fields that a data type has without its author defining them. */
export function get_special_fields(type: { name(): string }, extra?: FieldTable): FakeField[] {
  // The app is asked for only when this holds, so other types can be handled without a current
  // app.
  const is_user = type.name() === 'user';
  // Later tables win: an extra 'Slug' replaces the common one, but an extra 'email' on the user
  // type gives way to the built-in one. Spreading false adds nothing.
  const table: FieldTable = {
    ...SPECIAL_ALL,
    ...extra,
    ...(is_user && SPECIAL_USER),
    ...(is_user && or_throw().app().plugin_special() === 'vantor' && SPECIAL_VANTOR_USER),
  };
  // Unlike fields() of a fake type, this lists every entry, including a record without a display.
  return Object.entries(table).map(([name, spec]) => create_fake_field(name, spec));
}
