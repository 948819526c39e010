import type { ElementInstance } from '@/core/element_instance';
import { type Key, MakeKey } from '@/u/shared/async/k_async';

/** A file on its way into an input, which has its address only when it is stored. */
export interface Upload {
  /** As long as the file may take: who waits for it has no other limit. */
  readonly ended: Key;
  has_arrived?: boolean;
}

const underway = new WeakMap<ElementInstance, Upload>();

export const upload_underway = (input: ElementInstance): Upload | undefined => underway.get(input);

/** Another file for the same input takes the place of the first. */
export function begin_upload(input: ElementInstance): void {
  if (underway.has(input)) return;
  const ended = MakeKey(Number.POSITIVE_INFINITY, 'a file on its way');
  underway.set(input, { ended });
}

/** Whoever has waited goes on after `tell`, which gives the input its value. */
export function end_upload(input: ElementInstance, has_arrived: boolean, tell?: () => void): void {
  const upload = underway.get(input);
  underway.delete(input);
  tell?.();
  if (!upload) return;
  upload.has_arrived = has_arrived;
  upload.ended.turn();
}
