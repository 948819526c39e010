import { wait_for_updates } from '@/u/shared/async/autorun';
import { type Key, type KeyList, MakeKey, MakeKeyList, WaitFor } from '@/u/shared/async/k_async';

const TIMEOUT_SECONDS = 30;

const open_lists = new Set<KeyList>();

/** Calls back once the layout work is done that begins in the current updates. For web pages. */
export function create_layout_resizing_keylist(callback: () => void): void {
  const list = MakeKeyList();
  open_lists.add(list);
  wait_for_updates(() =>
    WaitFor(list, () => {
      open_lists.delete(list);
      callback();
    }),
  );
}

/** Holds back whoever waits for layout work, until the caller turns the key. */
export function add_layout_resizing_key(): Key {
  const key = MakeKey(TIMEOUT_SECONDS, 'layout_resizing_key');
  for (const list of open_lists) list.add_key(key);
  return key;
}
