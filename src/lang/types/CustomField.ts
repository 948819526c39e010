/*
 * Specialises the shared typed slot for data types: the parent is the type that holds the field,
 * and the checks classify the field by its stored type id.
 */
import { holder } from '@/lang/holder';
import { is_custom_type, is_option_set } from '@/lang/ktypes';
import { create } from '@/lang/nodes';
import { CustomFieldState } from './CustomFieldState';
import type { CustomType } from './CustomType';

/** A field of a data type. */
export class CustomField extends CustomFieldState {
  static override lang_constructor = 'CustomField';

  parent(): CustomType {
    return create('CustomType', holder(this.json));
  }
  is_custom(): boolean {
    return is_custom_type(this.ktype());
  }
  is_option_set(): boolean {
    return is_option_set(this.ktype());
  }
}
