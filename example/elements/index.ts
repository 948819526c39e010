import type { AppData } from '@/mobile/App';
import { at_address } from '../app/at_address.ts';
import type { Stored } from '../app/stored_forms.ts';
import { shipped } from './shipped_elements.ts';

/** Opens on the view of the type, or on the list. */
export function appData(base_url: string, type?: string): AppData {
  const data = at_address(base_url, shipped);
  const { client_safe } = data.appjson.settings as { client_safe: Stored };
  const settings = {
    ...client_safe,
    initial_mobile_view: type ?? client_safe.initial_mobile_view,
    // The tab bar is no part of a view: the app has one, and here only the view about it does.
    global_tab_bar: type === 'TabBar' ? 'tab_bar' : undefined,
  };
  return { ...data, appjson: { ...data.appjson, settings: { client_safe: settings } } };
}
