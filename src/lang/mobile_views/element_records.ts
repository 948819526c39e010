import type { EditedApp, EditedElement } from '@/editor/host';
import type { AuthorValue } from '@/lang/contracts/values';
import Lib from '@/lib';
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

/** The editor numbers what it makes. */
const new_id = (): string => (Lib()?.app?.() as Partial<EditedApp> | undefined)?.uid?.() ?? UUID();

/** Of what a parent has only once: authors who add it at the same time make one. */
export const only_one = (parent: EditedElement, record: ElementRecord): ElementRecord => ({
  ...record,
  id: `${parent.id()}_${record.type}`,
});

/** Every record gets an id of its own. */
export const element_record = (
  type: string,
  default_name: string,
  properties: Record<string, AuthorValue>,
  ...elements: ElementRecord[]
): ElementRecord => ({
  id: new_id(),
  type,
  default_name,
  properties,
  ...(elements.length && { elements: by_id(...elements) }),
});
