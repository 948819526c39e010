import { get_or_make } from '@/u/shared/get_or_make';

type Load = (address: string) => Promise<unknown>;

/** Files that came under another address than their own. */
const came_later = new Map<string, Promise<unknown>>();

/**
 * Loads a module of the built page. Many browsers remember for as long as a page is open that a file could
 * not be loaded, and never ask for it again: then it is asked for under a new address.
 */
export function late_import(address: string, load: Load): Promise<unknown> {
  return came_later.get(address) ?? load(address).catch(() => ask_anew(address, load));
}

function ask_anew(address: string, load: Load): Promise<unknown> {
  const coming = get_or_make(came_later, address, () => load(`${address}?${Date.now()}`));
  coming.catch(() => came_later.delete(address));
  return coming;
}
