import { dehydrate_tree } from '@/db/hydrate';
import { sort_constraints } from '@/db/query_planner';
import type { SearchConstraint } from '@/db/search_constraints';
import type { AuthorValue } from '@/lang/contracts/values';
import { json_stringify } from '@/u/shared/k_object';

/*
 * Each key names one value of a workflow run. The server makes the same keys, so their form is
 * fixed to the letter. A source without a key is evaluated anew whenever it is read.
 */

/** Keys are made at every read. Most are made of texts and numbers alone. */
function text_of(value: AuthorValue): string {
  const plain = dehydrate_tree(value);
  const is_simple = typeof plain === 'string' || typeof plain === 'number';
  return is_simple ? JSON.stringify(plain) : json_stringify(plain);
}

function has_members(record: AuthorValue): boolean {
  for (const _ in record) return true;
  return false;
}

interface MessageKey {
  prev?: AuthorValue;
  message: string;
  arg?: AuthorValue;
  properties?: AuthorValue;
  additional?: string;
  prior_ktype_id: string | null | undefined;
}

export function Message(key: MessageKey): string {
  const { message, additional = '', prior_ktype_id } = key;
  const prev = text_of(key.prev ?? null);
  const arg = key.arg == null ? 'null' : text_of(key.arg);
  const properties = has_members(key.properties) ? text_of(key.properties) : '{}';
  return `Message_${prev}_${message}_${arg}_${properties}_${additional}_${prior_ktype_id ?? ''}`;
}

export function Search(
  type: string,
  constraints: Record<string, SearchConstraint | null> | null | undefined,
  sorts_list: AuthorValue,
): string {
  const present = Object.values(constraints ?? {}).filter((constraint) => constraint != null);
  return `Search_${text_of({ type, constraints: sort_constraints(present), sorts_list })}`;
}

export const PageData = (name: string) =>
  name === 'Current Date/Time' ? null : `PageData_${name}`;
export const APIEventParameter = (id: string) => `APIEventParameter_${id}`;
export const PreviousStep = (action_id: string) => `PreviousStep_${action_id}`;
export const GetDataFromAPI = (properties: AuthorValue) => `GetDataFromAPI_${text_of(properties)}`;
export const ArbitraryText = (properties: AuthorValue) => `ArbitraryText_${text_of(properties)}`;

export const CurrentUser = () => 'CurrentUser';
export const CurrentPageItem = () => 'CurrentPageItem';
export const CurrentCellsIndex = () => 'CurrentCellsIndex';
export const ElementParent = () => 'ElementParent';
/** The data source appends the type of the ancestor. */
export const ElementAncestor = () => 'ElementAncestor';
export const CurrentWorkflowItem = () => null;
export const ThisElement = () => undefined;

/** For plugin code. */
export default {
  APIEventParameter,
  ArbitraryText,
  CurrentCellsIndex,
  CurrentPageItem,
  CurrentUser,
  CurrentWorkflowItem,
  ElementAncestor,
  ElementParent,
  GetDataFromAPI,
  Message,
  PageData,
  PreviousStep,
  Search,
  ThisElement,
};
