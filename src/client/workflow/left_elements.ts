import { GROUP_ITEM_IDENTIFIER } from '@/constants/elements';
import { ELEMENT_INSTANCE_DEHYDRATE } from '@/constants/hydration';
import type { ElementInstance } from '@/core/element_instance';
import { dehydrate_prefix } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import type { ClientState } from '@/lang/contracts/workflow_start';
import { or_throw } from '@/lib';
import { ensure_ready } from '@/u/shared/async/k_async';
import { is_UUID } from '@/u/shared/ids';
import { ResumedElementInstance } from './ResumedElementInstance';

/*
 * The elements of a run whose page was left, as far as the next page has them. They are named by their
 * place: "list_group_item_1702900000000x123_3:title" is the title in the fourth cell of a list.
 */

const PREFIX = dehydrate_prefix(ELEMENT_INSTANCE_DEHYDRATE);
/** Of a cell: the id of its list, the thing that it shows, and its number. */
const CELL = new RegExp(`^(.+)${GROUP_ITEM_IDENTIFIER}(.*)_(\\d+)$`);

/** Those of the page that was left are no longer there. What they held has a key of its own. */
export function without_instances({ values, ...more }: ClientState): ClientState {
  const others = Object.entries(values).filter(([, value]) => !String(value).startsWith(PREFIX));
  return { ...more, values: Object.fromEntries(others) };
}

/** The element as the run knew it, when the page has none of that id. */
export function find_left(
  { element_state }: ClientState,
  id: string,
): ResumedElementInstance | undefined {
  const known = Object.keys(element_state).find(
    (name) => name === PREFIX + id || name.endsWith(`:${id}`),
  );
  return known === undefined ? undefined : new ResumedElementInstance(known, id);
}

/** Nothing when the page no longer has the element. */
export function find_instance(dehydrated: string): ElementInstance | null {
  const { app_language, element } = or_throw();
  app_language();
  const path = dehydrated.slice(PREFIX.length).split(':');
  let instance: ElementInstance | null | undefined = element.get_page();
  for (const id of path) {
    const [, list_id, thing, place] = CELL.exec(id) ?? [];
    const list: AuthorValue = list_id && instance?.find_instance_by_id(list_id);
    instance = list ? find_cell(list, id, thing, Number(place)) : instance?.find_instance_by_id(id);
  }
  return instance ?? null;
}

/** A list draws its cells as they are scrolled to: it is told to draw as far as this one. */
function find_cell(
  list: AuthorValue,
  id: string,
  thing: string | undefined,
  place: number,
): ElementInstance | undefined {
  // Nobody draws what lies in a popup that is closed again.
  if (!list.is_visible()) return undefined;
  list.message('draw_till', place);
  const layout =
    list.repeating_layout_type === 'Table'
      ? (list.table_element_layout ?? list.parent().table_element_layout)
      : list.repeating_group_layout;
  layout?.raw_list_data?.();
  if (layout?.finished_loading_switch) ensure_ready(layout.finished_loading_switch);
  const cells: ElementInstance[] = list.children;
  const shows_thing = `${GROUP_ITEM_IDENTIFIER}${thing}_`;
  // Meanwhile others may have come before it.
  return (
    cells.find((cell) => cell.element_id() === id) ??
    cells.find((cell) => is_UUID(thing) && cell.element_id().includes(shows_thing))
  );
}
