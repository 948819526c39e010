/*
 * Lets an entry of the built-in definitions table be used as a custom type, although the app
 * stores nothing for it. The constructor hands the base class a virtual JSON node made by place,
 * and that serves whatever the base class reads. The overrides here go back to the table by
 * static_name for the fields, choices and captions. Nothing is copied out of the table into the
 * instance except the name.
 */
import { STATIC_TYPE_PREFIX } from '@/constants/app_json';
import { STATIC_TYPE_DEFINITIONS } from '@/constants/static_types';
import type { EditorLib } from '@/editor/host';
import type { DropdownItem } from '@/lang/contracts/fields';
import type { JSONNode } from '@/lang/contracts/values';
import { VirtualJSON } from '@/lang/json';
import { static_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { type LibObject, or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { CustomType, type DefaultField } from './CustomType';

export const STATIC_TYPE_NAMES = Object.keys(STATIC_TYPE_DEFINITIONS);

/** A data type that every app with a mobile app has. */
export class StaticType extends CustomType {
  static override lang_constructor = 'StaticType';

  /**
   * There is no stored definition behind the type that a write could change.
   */
  override readonly not_writeable = true;
  private readonly static_name: string;

  constructor(name: string) {
    // The node has to be made outside the class, since `this` can't be used before super returns.
    // Until then static_name is unset as well.
    super(place(name));
    this.static_name = name;
  }

  /**
   * Only the id carries the prefix; get_name() and the node's name() give the bare name.
   */
  override id(): string {
    return STATIC_TYPE_PREFIX + this.static_name;
  }
  get_name(): string {
    return this.static_name;
  }
  override to_ktype(): string {
    return static_type(this.static_name);
  }
  elements(): never {
    throw new Error('Method not implemented.');
  }
  override get_default_fields(): DefaultField[] {
    return this.table().map(([name, { display, value }]) => ({ name, value, display }));
  }
  protected override own_choices(): DropdownItem[] {
    // The cast holds only where the loaded library has the editor's sets, so this can't be called
    // without the editor.
    const { Option } = (or_throw() as LibObject & EditorLib).sets;
    return this.table().map(([name, { display }]) => new Option(display, name));
  }
  built_in_fields(): Record<string, { type: string | null; caption: string }> {
    return Object.fromEntries(
      this.table().map(([name, { display, value }]) => [
        name,
        { type: ktypes.get(value).display(), caption: display },
      ]),
    );
  }
  override has_privacy_applied(): boolean {
    return true;
  }
  has_comment(): boolean {
    return false;
  }
  override toString(): string {
    return `StaticType<${this.static_name}>`;
  }
  override toUniqueString(): string {
    return this.toString();
  }

  private table() {
    // A name without a definition gives an empty list, and with it no default fields, choices or
    // captions.
    return Object.entries(own(STATIC_TYPE_DEFINITIONS, this.static_name)?.fields ?? {});
  }
}

/** The definition beside the stored types, so that it is read as they are. */
function place(name: string): JSONNode {
  // The two flags come first so that a definition may override them. An unknown name spreads
  // nothing and leaves just the flags.
  const definition = { deleted: false, exposed_api: false, ...own(STATIC_TYPE_DEFINITIONS, name) };
  const beside = or_throw().app().json.child('user_types').child('fake_location');
  // These replace the node's own answers, which would speak of the place it was put beside. As
  // exists() is fixed, it says nothing about whether the name has a definition.
  return Object.assign(VirtualJSON(beside, definition), {
    name: () => name,
    path: () => '',
    exists: () => true,
  });
}
