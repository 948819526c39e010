import type { AuthorValue } from '@/lang/contracts/values';
import { holder } from '@/lang/holder';
import { custom_type } from '@/lang/ktype_ids';
import { create } from '@/lang/nodes';
import { CustomFieldState } from '@/lang/types/CustomFieldState';
import type { Element } from './Element';

/** A state that the author added to an element. */
export class CustomState extends CustomFieldState {
  static override lang_constructor = 'CustomState';

  /** Under which the element's instances keep the value. */
  override name(): string {
    return custom_type(this.json.name());
  }
  make_static(): boolean {
    return !!this.json.child('make_static').get();
  }
  parent(): Element {
    return create('Element', holder(this.json));
  }
  override default_val(): AuthorValue {
    return this.is_list() ? [] : super.default_val();
  }
  override get_changelog_type(): string {
    return 'Element';
  }
}
