/*
 * Presents a stored text with nested expressions in two ways. The static methods pass the raw
 * stored value to the shared static helpers and create no entry nodes, while properties and the
 * displays go through entries(), which gives each entry this expression's owner. Its evaluated
 * type is text, whatever the entries hold.
 */
import type { FieldNames } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import * as ktypes from '@/lang/ktypes';
import { type EnhancedArray, enhance_array, new_expression } from '@/lang/nodes';
import { cache_methods, run_cache } from '@/u/shared/cached';
import { Expression } from './Expression';
import { get_static_text_expression, is_static } from './static_values';

/** A text made of entries, each an expression, joined in their order. */
export class TextExpression extends Expression {
  static override lang_constructor = 'TextExpression';

  entries(): EnhancedArray<Expression> {
    const entries = this.json.child('entries').children();
    return enhance_array(entries.map((child) => new_expression(child, this.owner)));
  }
  entry(name: string): Expression {
    return new_expression(this.json.child('entries').child(name), this.owner);
  }
  override properties(): EnhancedArray<Expression> {
    return this.entries();
  }
  override type(): string {
    return 'TextExpression';
  }
  override is_static(): boolean {
    return is_static(this.json._raw());
  }
  /**
   * An entry without a static value, such as a data source, yields null, which join renders as
   * nothing: 'Hello ' plus a data source gives 'Hello '. Check is_static() before taking this as
   * the complete text.
   */
  override get_static(): string {
    return get_static_text_expression(this.json._raw());
  }
  override get_eval_value(): KtypeObject {
    return ktypes.get('text');
  }
  override field_names(): FieldNames {
    return {};
  }
  override get_tree_display(empty_dynamic_parts?: boolean): string {
    return this.entries()
      .map((entry) => entry.get_tree_display(empty_dynamic_parts))
      .join('');
  }
  override display(): string {
    return this.get_tree_display();
  }

  static {
    cache_methods(TextExpression, run_cache, ['entries']);
  }
}
