import type { AuthorValue } from '@/lang/contracts/values';
import { UUID } from '@/u/shared/ids';

/** An element as the editor adds it, by long keys. */
export interface ElementRecord {
  id: string;
  type: string;
  default_name: string;
  properties: Record<string, AuthorValue>;
  elements?: Record<string, ElementRecord>;
  states?: Record<string, StateRecord>;
}
interface StateRecord {
  condition: AuthorValue;
  properties: Record<string, AuthorValue>;
}

export const by_id = (...elements: ElementRecord[]): Record<string, ElementRecord> =>
  Object.fromEntries(elements.map((element) => [element.id, element]));

/** Every record gets an id of its own. */
export const element_record = (
  type: string,
  default_name: string,
  properties: Record<string, AuthorValue>,
  ...elements: ElementRecord[]
): ElementRecord => ({
  id: UUID(),
  type,
  default_name,
  properties,
  ...(elements.length && { elements: by_id(...elements) }),
});
