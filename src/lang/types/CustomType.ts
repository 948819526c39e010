/*
 * Presents a data type of the app: its fields, privacy roles, the choices an editor offers for its
 * fields, and the starting values of a new thing. Fields and roles are wrapped afresh from the
 * stored definition at each call. The choice methods all build on `own_choices`, and
 * `get_default_fields` joins each field's description with the value that `starting_value` works
 * out.
 */
import { BUILTIN_CUSTOM_FIELDS, EMAIL } from '@/constants/builtin_fields';
import type { DropdownItem } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { custom_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { AppNode, create } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import type { CustomField } from './CustomField';
import type { PrivacyRole } from './PrivacyRole';
import type { FakeField } from './special_types';

/** What a new thing's field starts with. */
export interface DefaultField {
  name: string;
  value: string | null;
  display: string | null | undefined;
  deleted?: boolean;
  /** Absent when the field starts empty. */
  default_val?: AuthorValue;
}

/**
 * A missing or empty display name falls back to the field's name, so a choice has a label to show.
 */
const choice = (name: string, display?: string | null): DropdownItem => ({
  display: display || name,
  value: name,
});

/** A data type of the app. */
export class CustomType extends AppNode {
  static override lang_constructor = 'CustomType';

  /** Of types whose fields only the platform or a plugin writes. */
  readonly not_writeable: boolean = false;

  constructor(json: JSONNode) {
    super(json);
    // Loading is requested on construction, before `fields` or another reader touches the
    // definition.
    json.ensure_loading();
  }

  name(): string {
    return this.json.name();
  }
  override id(): string {
    return this.name();
  }
  to_ktype(): string {
    // The user type goes by its bare name; other types get their id from `custom_type`.
    return this.name() === 'user' ? 'user' : custom_type(this.name());
  }
  to_ktype_obj(): KtypeObject {
    return ktypes.get(this.to_ktype());
  }
  deleted(): boolean {
    return !!this.json.child('deleted').get();
  }
  display(): string | null {
    return this.json.text('display');
  }
  exposed_api(): boolean {
    return !!this.json.child('exposed_api').get();
  }

  /** In stored order, deleted ones included. */
  fields(): Array<CustomField | FakeField> {
    return this.json
      .child('fields')
      .children()
      .map((json) => create('CustomField', json));
  }
  /** The field does not exist when the type lacks it. */
  field(name: string): CustomField | FakeField {
    return create('CustomField', this.json.child('fields').child(name));
  }

  // For the editor: what can be done with the fields.

  writeable_fields(): DropdownItem[] {
    // A subclass that sets the flag offers nothing to write, while its readable fields stay
    // listed.
    return this.not_writeable ? [] : this.own_choices();
  }
  readable_fields(): DropdownItem[] {
    return this.public_searchable_fields(true);
  }
  public_searchable_fields(with_built_in = false): DropdownItem[] {
    // The type's own fields come first and the built-in ones after them, on request.
    return [...this.own_choices(), ...(with_built_in ? this.built_in_choices() : [])];
  }
  protected own_choices(): DropdownItem[] {
    return this.fields()
      .filter((field) => !field.deleted())
      .map((field) => choice(field.name(), field.display()));
  }
  protected built_in_choices(): DropdownItem[] {
    // The email field is added for the user type alone. Built-in fields have no display name here,
    // so their names serve as labels.
    const names =
      this.name() === 'user' ? [...BUILTIN_CUSTOM_FIELDS, EMAIL] : BUILTIN_CUSTOM_FIELDS;
    return names.map((name) => choice(name));
  }

  privacy_roles(): PrivacyRole[] {
    return this.json
      .child('privacy_role')
      .children()
      .map((json) => create('PrivacyRole', json));
  }
  privacy_role(name: string): PrivacyRole {
    return create('PrivacyRole', this.json.child('privacy_role').child(name));
  }
  has_privacy_applied(): boolean {
    // A single role does not count as privacy; it takes at least two.
    return this.privacy_roles().length > 1;
  }

  /** The defaults as the server derived them. */
  default(): DefaultField[] | undefined {
    return own(or_throw().derived('DefaultValues').content(), this.name());
  }
  get_default_fields(names_only = false): DefaultField[] {
    // Deleted fields stay in the result, marked by `deleted`. With `names_only` both that mark and
    // the default are left out, so no stored default is read or cast.
    return this.fields().map((field) => {
      const named = { name: field.name(), value: field.ktype(), display: field.display() };
      return names_only ? named : { ...named, deleted: field.deleted(), ...starting_value(field) };
    });
  }
}

function starting_value(field: CustomField | FakeField): { default_val?: AuthorValue } {
  // A field of the other kind may lack these methods, so each is looked for before it is called.
  const stored = 'default_val' in field ? field.default_val() : null;
  // The key is left out altogether when there is no default. The test is for null, so a stored 0
  // or false still counts as a starting value.
  if (stored === null) return {};
  // An option is stored by its id, which things keep as it is.
  const is_option = 'is_option_set' in field && field.is_option_set();
  // Other defaults are cast to the field's type, so a new thing starts with a value of that type
  // and not with its stored form.
  return { default_val: is_option ? stored : ktypes.get(field.ktype()).cast(stored) };
}
