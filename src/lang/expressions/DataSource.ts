/*
 * The constructor turns the stored type name into a plugin once, and the methods then put their
 * questions to that plugin. Most hand it a fetcher for the node's static properties, so the plugin
 * can answer by how the source is configured. Hooks that a plugin may lack are called optionally
 * and have a fallback here or in the base class.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { FieldNames } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { missing_datasource } from '@/lang/expression_utils';
import * as ktypes from '@/lang/ktypes';
import type { AppNode } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import { LiveExpression } from './LiveExpression';

/** Where a chain begins: a named source of values with its properties. */
export class DataSource extends LiveExpression {
  static override lang_constructor = 'DataSource';

  readonly _type: string;
  /** The source's definition, or the placeholder for one that nothing provides. */
  readonly D: DatasourcePlugin;

  constructor(json: JSONNode, owner: AppNode, type: string) {
    super(json, owner);
    this._type = type;
    const lib = or_throw();
    const name = `${lib.plugin_prefixes.datasource}${type}` as const;
    // The placeholder keeps D set for an unknown type, so no method has to test for it.
    this.D = lib.load_plugin(name, true) ?? missing_datasource(type);
  }

  override is_client_state(): boolean {
    return !!this.D.is_client_state?.(this.get_static_property_fetcher());
  }
  override field_names(): FieldNames {
    // An empty record passes, as the placeholder's does; only a plugin without the member throws.
    if (this.D.field_names) return this.D.field_names;
    throw new UnexpectedError(`missing field_names for datasource ${this._type}`);
  }
  override is_static_component(): boolean {
    return this._type === 'PrimitiveLiteral';
  }
  _fields(): AuthorValue {
    return this.D.fields?.(this.get_static_property_fetcher(), this);
  }
  override get_ktype(): KtypeObject {
    // The plugin answers with a type id, which is looked up here; the placeholder's is 'null'.
    return ktypes.get(this.D.get_ktype(this.get_static_property_fetcher(), this));
  }
  override display(): string {
    return this.D.display?.(this.get_static_property_fetcher(), this) ?? `DataSource ${this._type}`;
  }
  override get_spot(): string {
    return this.D.get_spot?.() ?? super.get_spot();
  }
  override get_literal(): AuthorValue {
    return this.raw();
  }
  thumbnail_id(): AuthorValue {
    return this.D.thumbnail_id?.(this.get_static_property_fetcher(), this);
  }
  override serialize_args(): unknown[] {
    // Same order as the constructor's parameters.
    return [this.json, this.owner, this._type];
  }
  override is_equal_to(other: AppNode): boolean {
    return super.is_equal_to(other) && (other as DataSource)._type === this._type;
  }
}
