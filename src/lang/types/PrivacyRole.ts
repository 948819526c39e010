import type { Expression } from '@/lang/expressions/Expression';
import { holder } from '@/lang/holder';
import {
  AppNode,
  type EnhancedArray,
  filter_array,
  type NodeFilter,
  new_expression,
} from '@/lang/nodes';
import type { CustomType } from './CustomType';

/** Who may do what with things of a data type. The phone shows roles; the server enforces them. */
export class PrivacyRole extends AppNode {
  static override lang_constructor = 'PrivacyRole';

  display(): string | null {
    return this.name() === 'everyone' ? 'everyone' : this.json.text('display');
  }
  name(): string {
    return this.json.name();
  }
  override id(): string {
    return this.name();
  }
  parent(): CustomType | null {
    return this.app().custom_type(holder(this.json).name());
  }
  condition(): Expression {
    return new_expression(this.json.child('condition'), this);
  }
  /** No page is there when the server asks for the condition. */
  context_element(): null {
    return null;
  }
  /** The thing for which the condition is asked. */
  get_injected_ktype(): string | undefined {
    return this.parent()?.to_ktype();
  }
  find_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    const condition = this.condition();
    const stored = condition.exists() ? [condition, ...condition.find_expressions()] : [];
    return filter_array(filter, stored);
  }
  /** Whether it depends on who has made the thing. */
  asks_for_maker(): boolean {
    return JSON.stringify(this.condition().json.raw() ?? null).includes('"Created By"');
  }
  get_permissions(): Record<string, unknown> {
    return this.json.child('permissions').raw() ?? {};
  }
}
