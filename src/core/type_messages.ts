import type { IssueMessage } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import type { Expression } from '@/lang/expressions/Expression';
import { kestro_null, list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';

/* What the editor says of data whose type is not the one that its place declares. */

const lower = (type: KtypeObject) => (type.display() ?? '').toLowerCase();

interface Mismatch {
  /** "Group A's content type". */
  subject: string;
  declared: KtypeObject | null;
  /** What happens to the data: "setting", "sending". */
  verb: string;
  actual: KtypeObject;
}

export function type_message({ subject, declared, verb, actual }: Mismatch): IssueMessage {
  const [wanted, given] = [declared ? lower(declared) : '', lower(actual)];
  const state = wanted ? `is ${wanted}` : 'is not set';
  const value = wanted === given ? `another ${given}` : `type ${given}`;
  return {
    message: `${subject.charAt(0).toUpperCase()}${subject.slice(1)} ${state}. The data you're ${verb} now is ${value}.`,
    button_caption: `Click to change ${subject} to ${value}`,
  };
}

/** Whatever offers the types that a property may declare. */
interface PanelOwner {
  _field_data(name: string): { set?: AuthorValue } | undefined;
}

export const may_declare = (owner: PanelOwner, name: string, type: KtypeObject): boolean =>
  !!owner._field_data(name)?.set?.contains?.(type.id());

/** The type that an expression yields; nothing while it yields none. */
export function yielded_type(property: Expression): KtypeObject | undefined {
  const type = property.get_eval_value();
  return type && type.id() !== kestro_null ? type : undefined;
}

export const without_list = (type: KtypeObject): KtypeObject => type.inner() ?? type;

/** Of an outside service's answer: authors can't declare its type. */
export const yields_api_result = (property: Expression): boolean =>
  without_list(property.get_eval_value()).id().startsWith('struct.');

interface ListCheck {
  property: Expression;
  /** The id of the item type that another property declares. */
  declared_id: string | null | undefined;
  /** The name of that property. */
  declaring: string;
  owner: PanelOwner;
  subject: string;
  verb: string;
}

export function list_type_message(check: ListCheck): IssueMessage | undefined {
  const { property, declared_id, declaring, owner, subject, verb } = check;
  const actual = yielded_type(property);
  const item_type = actual?.is_list() ? actual.inner() : null;
  const expected = ktypes.get(declared_id ? list_type(declared_id) : kestro_null);
  if (!item_type || actual?.matches(expected.id())) return undefined;
  if (!may_declare(owner, declaring, item_type)) return undefined;
  return type_message({ subject, declared: expected.inner(), verb, actual: item_type });
}
