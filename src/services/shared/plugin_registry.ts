import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { add_to_registry, type Service, type ServiceClass } from './add_to_registry';

type Listener = (name: string, service: Service) => void;

const services = new Map<string, Service>();
/** A name registered twice stands here twice. */
const registrations: [name: string, service: Service][] = [];
const listeners: Listener[] = [];

/** Default values of the app settings that hold a service's keys: "maps_api_key". */
export const defaults_for_plugins_settings: Record<string, AuthorValue> = {};

/** Registers a plugin that the platform builds in. */
export function register_plugin(name: string, { cls }: { cls: ServiceClass }): void {
  const service = add_to_registry(name, cls, services);
  registrations.push([name, service]);
  const keys = typeof service.keys === 'function' ? service.keys() : service.keys;
  for (const [key, descriptor] of Object.entries(keys ?? {})) {
    if (descriptor.default) defaults_for_plugins_settings[`${name}_${key}`] = descriptor.default;
  }
  for (const listener of listeners) listener(name, service);
}

/** Made when it is first asked for, unless the app's own code has registered another one. */
const offered = new Map<string, () => ServiceClass>();
export const offer_plugin = (name: string, load: () => ServiceClass) => offered.set(name, load);

/** Tells the listener of every registration, past ones first. */
export function on_plugin_registration(listener: Listener): void {
  listeners.push(listener);
  for (const registration of registrations) listener(...registration);
}

export function get_hardcoded_plugin(name: string | null | undefined): Service | undefined {
  if (!name) return undefined;
  const load = services.has(name) ? undefined : offered.get(name);
  if (load) register_plugin(name, { cls: load() });
  return services.get(name);
}

/** The built-in plugins of the app: those whose version is simply "on". */
export function get_app_hardcoded_plugins(): Array<Service | undefined> {
  return Object.entries(or_throw().app().get_plugin_versions())
    .filter(([, version]) => version === true)
    .map(([plugin_id]) => get_hardcoded_plugin(plugin_id));
}
