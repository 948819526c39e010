import { appquery } from '@/lang/appquery';

/** The runtime looks for plugins in the app's data, which was there before its authors installed these. */
export function find_installed(): void {
  globalThis.plugins = { ...globalThis.plugins, ...appquery.app().json.child('plugins').raw() };
}
