import type { FieldNames } from '@/lang/contracts/fields';
import { type EnhancedArray, enhance_array } from '@/lang/nodes';
import { Expression } from './Expression';

/** A value that holds nothing to evaluate and no further expressions. */
export abstract class StaticExpression extends Expression {
  override is_static(): boolean {
    return true;
  }
  override find_expressions(): EnhancedArray<Expression> {
    return enhance_array([]);
  }
  override field_names(): FieldNames {
    return {};
  }
}
