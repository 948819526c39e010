import type { AppData } from '@/mobile/App';
import { definition as example } from './definition.ts';
import { app_fonts } from './look.ts';
import { type Definition, ship } from './ship.ts';
import { translation_data } from './texts.ts';

/** The example app grows with the runtime: whatever the runtime can do is seen here. */
export function appData(base_url: string, definition: Definition = example): AppData {
  return { ...ship(definition), base_url, translation_data, app_fonts: app_fonts(base_url) };
}
