import { holder } from '@/lang/holder';
import { create } from '@/lang/nodes';
import { CustomFieldState } from '@/lang/types/CustomFieldState';
import type { OptionSet } from './OptionSet';

/** What the options of a set carry beside their text. */
export class OptionAttribute extends CustomFieldState {
  static override lang_constructor = 'OptionAttribute';

  parent(): OptionSet {
    return create('OptionSet', holder(this.json));
  }
}
