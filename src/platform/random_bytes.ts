import { getRandomValues } from 'expo-crypto';

/** From the source that keys are made of. */
export function fill_with_random(bytes: Uint8Array<ArrayBuffer>): void {
  getRandomValues(bytes);
}
