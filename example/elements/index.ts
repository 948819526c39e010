import type { AppData } from '@/mobile/App';
import { ship } from '../app/ship.ts';
import { translation_data } from '../app/texts.ts';
import { definition, first_view } from './definition.ts';

/** Opens on the view of the type, or on the list. */
export function appData(base_url: string, type = first_view): AppData {
  const { client_safe } = definition.settings as { client_safe: object };
  const settings = { client_safe: { ...client_safe, initial_mobile_view: type } };
  return { ...ship({ ...definition, settings }), base_url, translation_data };
}
