/*
 * Presents a data type contributed by a plugin in the same way as one that the app stores. The
 * plugin's description is looked up again on each call, and display, fields and permission
 * settings are drawn from it. The JSON node supplies only the key from which the ktype is made.
 * When the plugin or the type can't be found, readers get a placeholder or an empty result instead
 * of an error.
 */
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { custom_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import { get_plugin } from '@/services/shared/plugin_getter';
import { own } from '@/u/shared/k_object';
import { CustomType } from './CustomType';
import { create_fake_field, type FakeField } from './special_types';

/** How a plugin describes a data type that it contributes. */
interface SecurableDescription {
  display?: string;
  fields?: Record<string, { value?: string; display?: string; deleted?: boolean }>;
  permissions_editors?: Record<string, AuthorValue>;
  starting_permissions?: Record<string, AuthorValue>;
}

/** A data type of a plugin; the app stores only its privacy roles. */
export class SecurableType extends CustomType {
  static override lang_constructor = 'SecurableType';

  readonly no_special_messages = true;
  override readonly not_writeable = true;
  readonly plugin: string;
  private readonly plugin_type: string;

  constructor(plugin: string, plugin_type: string, json: JSONNode) {
    super(json);
    this.plugin = plugin;
    this.plugin_type = plugin_type;
  }

  override name(): string {
    return this.plugin_type;
  }
  /**
   * Made from the node's key, not from name(), which gives the plugin's own name for the type. The
   * two can differ, so one must not be used in place of the other.
   */
  override to_ktype(): string {
    return custom_type(this.json.name());
  }
  override get_changelog_type(): string {
    return 'Data';
  }
  my_data(): SecurableDescription | undefined {
    return own(get_plugin(this.plugin)?.securable, this.plugin_type);
  }
  override display(): string {
    // An empty display counts as missing too. For plugin 'box' and type 'box_file' the placeholder
    // reads "[missing: box box_file]".
    return this.my_data()?.display || `[missing: ${this.plugin} ${this.plugin_type}]`;
  }
  get_permissions_editors(): Record<string, AuthorValue> {
    return this.my_data()?.permissions_editors ?? {};
  }
  starting_permissions(): Record<string, AuthorValue> {
    return this.my_data()?.starting_permissions ?? {};
  }
  override fields(): FakeField[] {
    // Deleted fields are listed as well, so callers have to ask each one for deleted().
    return Object.entries(this.my_data()?.fields ?? {}).map(([name, field]) =>
      create_fake_field(name, field),
    );
  }
  /** What it offers is what the plugin describes. */
  protected override built_in_choices(): [] {
    return [];
  }
  override field(name: string): FakeField {
    // An unknown name still gives a field whose exists() is true. For 'size' it displays "Missing:
    // size" and has the ktype 'null'.
    const missing = { display: `Missing: ${name}`, value: 'null' };
    return create_fake_field(name, own(this.my_data()?.fields, name) ?? missing);
  }
  permissions_node(type_name: string): JSONNode {
    return or_throw().app().json.child('user_types').child(type_name).child('privacy_role');
  }
}
