/*
 * Reads the properties of a node's record, either as expressions or as values known without
 * evaluation. Both ways lead to the stored member under `S.properties` and the shrunk name: one
 * wraps its place with `new_expression`, the other hands the raw value to `static_property` and
 * falls back on the field's default. Subclasses supply the field names from which those defaults
 * come.
 */
import { DETECT_FIELD_NAMES } from '@/constants/lang';
import type { EvalContext } from '@/lang/contracts/context';
import type { FieldNames, FieldsMetadata } from '@/lang/contracts/fields';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import type { Expression } from '@/lang/expressions/Expression';
import type { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';
import { S, shrink } from '@/lang/json/shrinks';
import { list_type } from '@/lang/ktype_ids';
import { cache_methods, run_cache, run_cache_1_param } from '@/u/shared/cached';
import { own } from '@/u/shared/k_object';
import { AppNode } from './AppNode';
import { new_expression } from './node_registry';
import { type EnhancedArray, enhance_array } from './raw_utilities';
import { static_property } from './static_property';

/** What whoever opens the view, places the element or starts the workflow can hand over. */
export interface CustomParameter {
  param_id: string;
  param_name: string;
  optional: boolean | null;
  ktype_id: string;
}

/** A node whose record has properties, each of them an expression. */
export abstract class HasProperties extends AppNode {
  static override lang_constructor = 'HasProperties';

  abstract field_names(): FieldNames;

  property(name: string): Expression {
    return this.expression(this.json._gchild(S.properties, shrink(name)));
  }
  /** The value where it is known without evaluation, the stored expression where it is not. */
  get_static_property(name: string): AuthorValue {
    const stored = this.json._raw_gchild(S.properties, shrink(name)) ?? null;
    // Null counts as not stored, but an emptied value does not: with a default of 1, null gives 1
    // and a record of type `Empty` gives null.
    return stored === null ? (this.get_default(name) ?? null) : static_property(stored);
  }
  properties(): EnhancedArray<Expression> {
    const stored = this.json.child('properties').children();
    return enhance_array(stored.map((json) => this.expression(json)));
  }
  get_default(name: string): AuthorValue {
    const fields = this.field_names();
    if (fields === DETECT_FIELD_NAMES) return null;
    // Looks at own members, so a name like `constructor` finds no inherited one.
    return own(fields, name)?.default;
  }
  get_custom_parameters(): CustomParameter[] {
    const parameters = this.property('parameters');
    // `ObjectLiteral` is imported as a type, so the method itself is looked for; without it there
    // are no parameters.
    const entries = 'entries' in parameters ? (parameters as ObjectLiteral).entries() : [];
    return entries.map((entry) => {
      // `ktype_id` wins over `value`. With `value` "number" alone and `is_list` true the result is
      // "list.number".
      const ktype_id = entry.get_static_property('ktype_id') ?? entry.get_static_property('value');
      return {
        param_id: entry.get_static_property('param_id'),
        param_name: entry.get_static_property('param_name'),
        optional: entry.get_static_property('optional'),
        ktype_id: entry.get_static_property('is_list') === true ? list_type(ktype_id) : ktype_id,
      };
    });
  }
  preprocess_properties(properties: AuthorValue, _context: EvalContext): AuthorValue {
    return properties;
  }

  // For the editor.
  can_set_name(): boolean {
    return false;
  }
  set_name(_name: string): void {}
  get_field_metadata(): FieldsMetadata | undefined {
    return undefined;
  }

  private expression(json: JSONNode): Expression {
    // An expression passes on its own owner, so nested expressions belong to the node at the top
    // and not to each other.
    return new_expression(json, this._property_owner ?? this);
  }

  static {
    // The runner has to fit the signature: these two take a name, `properties` takes nothing.
    cache_methods(HasProperties, run_cache_1_param, ['property', 'get_static_property']);
    cache_methods(HasProperties, run_cache, ['properties']);
  }
}
