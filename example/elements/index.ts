import type { AppData } from '@/mobile/App';
import { app_fonts } from '../app/look.ts';
import { ship } from '../app/ship.ts';
import { translation_data } from '../app/texts.ts';
import { definition, first_view } from './definition.ts';

/** Opens on the view of the type, or on the list. */
export function appData(base_url: string, type = first_view): AppData {
  const settings = {
    ...(definition.settings as { client_safe: object }).client_safe,
    initial_mobile_view: type,
    // The tab bar is no part of a view: the app has one, and here only the view about it does.
    global_tab_bar: type === 'TabBar' ? 'tab_bar' : undefined,
  };
  return {
    ...ship({ ...definition, settings: { client_safe: settings } }),
    base_url,
    translation_data,
    app_fonts: app_fonts(base_url),
  };
}
