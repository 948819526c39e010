import type { StoredJSON } from '@/lang/contracts/values';

/** A state that a new element begins with: the properties hold while the element's operator does. */
export const state_while = (operator: string, properties: object): StoredJSON => ({
  0: {
    condition: { type: 'ThisElement', next: { type: 'Message', name: operator } },
    properties,
  },
});
