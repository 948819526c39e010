import { CUSTOM_PROP_IDENTIFIER } from '@/constants/groups';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { Root } from './Root';

/** The definition of a reusable element. */
export class CustomDefinition extends Root {
  static override lang_constructor = 'CustomDefinition';

  constructor(json: JSONNode) {
    super(json, { _type: 'CustomDefinition' });
  }

  override is_custom_definition(): boolean {
    return true;
  }
  override is_mobile(): boolean {
    return (
      this.get_static_property('custom_element_platform') === 'mobile' ||
      !!this.get_static_property('is_mobile')
    );
  }
  /** Whether it came with the mobile app instead of from the author. */
  is_protected(): boolean {
    const built_in = this.app().get_public_setting('built_in_mobile_reusables') ?? {};
    return Object.values(built_in).includes(this.id());
  }
  /** The default of the parameter that `property_name` holds. */
  get_default_value(property_name: string): AuthorValue {
    if (!property_name.startsWith(CUSTOM_PROP_IDENTIFIER)) return undefined;
    const id = property_name.slice(CUSTOM_PROP_IDENTIFIER.length);
    const parameters: AuthorValue[] = Object.values(this.property('parameters').raw() ?? {});
    return parameters.find((parameter) => parameter?.param_id === id)?.default_value;
  }
  element_type(): string {
    return this.get_static_property('element_type');
  }
}
