/*
 * The stored value is itself the node's JSON, and its JavaScript kind decides both the type and
 * the way it is shown. The display methods all start from get_tree_display and differ only in
 * quoting.
 */
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { lit_eval_value } from '@/lang/expression_utils';
import * as ktypes from '@/lang/ktypes';
import { StaticExpression } from './StaticExpression';

/** A stored text, number or yes/no value. */
export class Literal extends StaticExpression {
  static override lang_constructor = 'Literal';

  override get_static(): AuthorValue {
    return this.json.get();
  }
  override get_literal(): AuthorValue {
    return this.json.get();
  }
  override is_literal(): boolean {
    return true;
  }
  override type(): string {
    return typeof this.json.get();
  }
  override get_ktype(): KtypeObject {
    // For example, true has the kind 'boolean' and so the type 'sys.bool'.
    return ktypes.get(lit_eval_value(this.type()));
  }
  override get_eval_value(): KtypeObject {
    return this.get_ktype();
  }
  override get_spot(): string {
    return 'Atom';
  }
  override is_static_component(): boolean {
    return true;
  }
  override get_tree_display(): string {
    const value = this.json.get();
    return typeof value === 'boolean' ? (value ? 'yes' : 'no') : String(value);
  }
  override display(): string {
    const shown = this.get_tree_display();
    // The text Ann is shown in curly quotes, true as "yes" in straight ones, and 60 bare.
    return this.type() === 'string' ? `“${shown}”` : this.display_simple();
  }
  override display_simple(): string {
    const shown = this.get_tree_display();
    return this.type() === 'boolean' ? `"${shown}"` : shown;
  }
}
