import type { ElementInstance } from '@/core/element_instance';
import { type Key, MakeKey } from '@/u/shared/async/k_async';
import { get_or_make } from '@/u/shared/get_or_make';

/** A file on its way into an input, which has its address only when it is stored. */
export interface Upload {
  /** As long as the file may take: who waits for it has no other limit. */
  readonly ended: Key;
  has_arrived?: boolean;
}

const underway = new WeakMap<ElementInstance, Upload>();

/** Files that the network has kept from arriving, each with what sends it again. */
const kept_back = new WeakMap<ElementInstance, () => void>();

/** Whoever asks for a file that the network has kept back has it sent again. */
export function upload_underway(input: ElementInstance): Upload | undefined {
  kept_back.get(input)?.();
  return underway.get(input);
}

export const forget_upload = (input: ElementInstance): void => void kept_back.delete(input);

/** Another file for the same input takes the place of the first. */
export function begin_upload(input: ElementInstance): Upload {
  forget_upload(input);
  return get_or_make(underway, input, () => ({
    ended: MakeKey(Number.POSITIVE_INFINITY, 'a file on its way'),
  }));
}

interface Ending {
  /** Gives the input its value, before those go on who have waited. */
  tell?: () => void;
  /** Where another try may succeed. */
  send_again?: () => void;
}

export function end_upload(
  input: ElementInstance,
  has_arrived: boolean,
  { tell, send_again }: Ending = {},
): void {
  const upload = underway.get(input);
  underway.delete(input);
  if (send_again) kept_back.set(input, send_again);
  tell?.();
  if (!upload) return;
  upload.has_arrived = has_arrived;
  upload.ended.turn();
}
