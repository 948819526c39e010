import type { AppData } from '@/mobile/App';
import { at_address } from './at_address.ts';
import { definition as example } from './definition.ts';
import { type Definition, ship } from './ship.ts';
import { translation_data } from './texts.ts';

/** The example app grows with the runtime: whatever the runtime can do is seen here. */
export const appData = (base_url: string, definition: Definition = example): AppData =>
  at_address(base_url, { ...ship(definition), translation_data });
