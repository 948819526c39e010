import type { EditorLib } from '@/editor/host';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { type EnhancedArray, new_expression } from '@/lang/nodes';
import { type LibObject, or_throw } from '@/lib';
import { Expression, type Report } from './Expression';

/** Gives a node's static property by name. */
export type PropertyFetcher = (name: string) => AuthorValue;

/** A link of a chain: a data source, or an operator on the link before it. */
export abstract class LiveExpression extends Expression {
  static override lang_constructor = 'LiveExpression';

  abstract override get_ktype(): KtypeObject;
  /** The argument, for links that take one. */
  args?(): Expression;
  get_arg_ktype?(): KtypeObject | null;

  override has_next(): boolean {
    return true;
  }
  override is_static(): boolean {
    return false;
  }
  override get_static(): AuthorValue {
    return null;
  }
  /** Empty at the end of the chain. */
  next(): Expression {
    return new_expression(this.json.child('next'), this.owner);
  }
  override type(): string {
    return this.json.text('type') ?? '';
  }
  get_static_property_fetcher(): PropertyFetcher {
    return (name) => this.get_static_property(name);
  }

  /** The type of the chain's last link, provided that every argument on the way fits. */
  override get_eval_value(report?: Report): KtypeObject {
    const argument = this.has_args() ? this.args?.() : undefined;
    const expected = argument && this.get_arg_ktype?.();
    if (argument && expected) {
      const actual = argument.get_eval_value();
      if (!expected.matches(actual)) {
        report?.(mismatch(expected, actual), argument);
        return super.get_eval_value();
      }
    }
    const next = this.next();
    return next.is_empty() ? this.get_ktype() : next.get_eval_value(report);
  }

  override get_tree_display(empty_dynamic_parts?: boolean): AuthorValue {
    if (empty_dynamic_parts) return this.get_eval_value().get_kestro_null();
    const argument = this.has_args() ? this.args?.().get_tree_display() : '';
    return `${this.display()}${argument ?? ''}${this.next().get_tree_display()}`;
  }

  /** The properties that the editor offers with the stored ones as they are. */
  _find_used_properties(): EnhancedArray<Expression> {
    const properties = this.properties() as EnhancedArray<Expression>;
    if (this.get_spot() !== 'SlidableAtom') return properties;
    const { getChecker } = or_throw() as LibObject & EditorLib;
    return properties.filter((node) => getChecker(this, node.node_name()).condition());
  }
}

function mismatch(expected: KtypeObject, actual: KtypeObject): string {
  const wanted = expected.display();
  const named = actual.display_for_issue();
  const shown = named === wanted ? `different ${named}` : named;
  const article = /^[aeiou]/.test(shown) ? 'an' : 'a';
  return `This argument should be a ${wanted} but right now it is ${article} ${shown}`;
}
