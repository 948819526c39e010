/*
 * Translates between names and ids of pages, mobile views and reusable elements.
 */
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';

interface Named {
  id: string;
}

/** The two directions between names and ids, over an index that the app's server made. */
function maps(index: string) {
  // Fetched at each call, so the answer follows the lib that is set at that moment.
  const by_name = (): Record<string, Named> => or_throw().derived(index).content();
  return {
    to_id(name: string): string | undefined {
      return own(by_name(), name)?.id;
    },
    to_name(id: string | null | undefined): string | undefined {
      // Scans all entries, as the index is keyed by name; an empty id matches nothing.
      return Object.entries(by_name()).find(([, named]) => id && named.id === id)?.[0];
    },
  };
}

export const { to_id: page_name_to_id, to_name: page_id_to_name } = maps('PageByName');
export const { to_id: mobile_view_name_to_id, to_name: mobile_view_id_to_name } =
  maps('MobileViewByName');
export const { to_id: custom_name_to_id, to_name: custom_id_to_name } = maps('CustomByNameV2');
