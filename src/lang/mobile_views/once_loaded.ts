import type { EditedElement } from '@/editor/host';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';

/** Seconds that a part of the definition may take to load. */
const TIMEOUT = 30;

/** All that the element holds, and what its author has taken out of it. */
export function read_whole(element: EditedElement): void {
  for (const child of [...element.elements(), ...element.soft_deleted_elements()]) child.raw();
}

/** All that a change reads has to be there before it begins: half a change is worse than none. */
export function once_loaded(read: () => void, change: () => void): void {
  run_once(TIMEOUT, read, (error) => {
    if (error) log(error);
    else change();
  });
}
