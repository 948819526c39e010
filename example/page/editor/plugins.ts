import { appquery } from '@/lang/appquery';
import type { PluginDefinition } from '@/lang/contracts/plugin_definition';
import { create_code } from '@/plugins/code';
import { UUID } from '@/u/shared/ids';
import { is_record } from '@/u/shared/k_object';
import { edited_app, make } from './add.ts';
import { find_installed } from './installed.ts';

/*
 * The plugins that authors have installed here. Each stands in the definition as the text of its own, by
 * its id, beside its version in the public settings.
 */

export interface Installed {
  id: string;
  name: string;
  version: string;
  text: string;
}

const as_text = (plugin: unknown) =>
  typeof plugin === 'string' ? plugin : JSON.stringify(plugin, null, 1);

const name_of = (text: string, id: string): string => {
  const { human, plugin_api }: PluginDefinition = JSON.parse(text);
  return human ?? plugin_api?.human ?? id;
};

export function installed_plugins(): Installed[] {
  find_installed();
  return Object.entries(appquery.app().get_plugin_versions()).flatMap(([id, version]) => {
    const plugin = globalThis.plugins?.[id];
    if (!plugin || !version) return [];
    const text = as_text(plugin);
    return [{ id, name: name_of(text, id), version: String(version), text }];
  });
}

/** What keeps the text from being a plugin, and where in it. */
export function problem_of(text: string): string | undefined {
  let definition: unknown;
  try {
    definition = JSON.parse(text);
  } catch (error) {
    return `This is no JSON: ${(error as Error).message}`;
  }
  if (!is_record(definition)) return 'A plugin is a record: {"human": "Its name", …}';
  return faults_in(definition).at(0);
}

const COMPONENT = 'rn_component';
/** The app's server lets code wait. */
const waiting = (body: string) => `return async () => {${body}\n}`;

function faults_in(part: object, place: string[] = []): string[] {
  return Object.entries(part).flatMap(([key, value]) => {
    const at = [...place, key];
    if (is_record(value)) return faults_in(value, at);
    if (key !== 'fn' || typeof value !== 'string') return [];
    const faults: string[] = [];
    const kind = place.at(-1) ?? '';
    const tell = (failure: unknown) => faults.push(`${place.join('.')}: ${failure}`);
    create_code(value, place.join('/'), tell, waiting, kind === COMPONENT);
    return faults;
  });
}

const FIRST_VERSION = '1.0.0';
const next = (version: string) => version.replace(/\d*$/, (last) => String(Number(last) + 1));

/** Code is found by its plugin's version: what has changed is another one. */
export const install = (text: string, known?: Installed): void =>
  make(() => {
    const app = edited_app();
    const id = known?.id ?? UUID();
    app.json.child('plugins').child(id).set(text);
    app.set_setting(true, `plugins.${id}`, known ? next(known.version) : FIRST_VERSION);
  });

/** Its text stays: older versions of the app run it. */
export const remove = ({ id }: Installed): void =>
  make(() => edited_app().set_setting(true, `plugins.${id}`, null));
