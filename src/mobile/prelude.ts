import { Buffer } from 'buffer';
import { on_connection_report } from '@/platform/reachability';
import { offer_members } from '@/u/shared/on_demand';
import { ajax } from './ajax';
import { initialize } from './initialize_globals';
import { getAllKeys, getItem, removeItem, setItem } from './local_storage';

/**
 * Puts into the global scope what shared code expects of a browser. The entry imports this before
 * anything else, so nothing that reads these values while it loads may be imported here. Text
 * encoder and decoder come with the engine.
 */
const scope: Record<string, unknown> = globalThis;

globalThis.isNativeRuntime = true;

const process_record = scope.process as {
  version?: string;
  nextTick?: (callback: (...args: unknown[]) => void, ...args: unknown[]) => void;
};
process_record.version ??= 'native';
process_record.nextTick ??= scope.setImmediate
  ? (callback, ...args) => void setImmediate(callback, ...args)
  : (callback, ...args) => void setTimeout(callback, 0, ...args);
if (!('Buffer' in scope)) offer_members(scope, { Buffer: () => Buffer });
scope.addEventListener ??= listen_for_reachability;

const storage_operations = new Map<string, (key: string, value: string) => unknown>([
  ['set', setItem],
  ['get', getItem],
  ['remove', removeItem],
  ['allKeys', getAllKeys],
]);
globalThis.local_storage_fallback = (operation, key = '', value = '') =>
  storage_operations.get(operation)?.(key, value);

/** Masks neither reformat nor refuse what is typed on a phone. */
globalThis.input_mask_formatter = { format: (text) => text, isValid: () => true };

/** Requests over HTTP, where web pages have jQuery: code that comes with an app asks for both here. */
scope.$ = { ajax };

initialize();

/** Every report counts, so a listener may hear the same news several times in a row. */
function listen_for_reachability(event: string, listener: () => void): void {
  const awaited = new Map([
    ['online', true],
    ['offline', false],
  ]).get(event);
  if (awaited === undefined) return;
  on_connection_report((is_connected) => {
    if (is_connected === awaited) listener();
  });
}
