import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import { all_keys } from '@/u/shared/k_object';
import type { ApplicationVersion } from './app/ApplicationVersion';

type Running = (appname?: string, app_version?: string) => ApplicationVersion;

/**
 * The running app, for code that comes with it: called, it gives the app's model; every member of
 * the model is also its own.
 */
export type AppQuery = Running &
  ApplicationVersion & { app: Running; add_methods(cls: { prototype: object }): void };

const running: Running = (...of) => or_throw().app(...of);

// Members are defined, not assigned: "name" and "length" of a function refuse assignment.
const offer = (name: string, value: unknown) =>
  Object.defineProperty(running, name, { value, configurable: true, writable: true });

/** Whose members the facade offers as soon as somebody reads one: no first view does. */
const classes: { prototype: object }[] = [];
const add_methods: AppQuery['add_methods'] = (cls) => void classes.push(cls);

function offer_members(): void {
  for (const { prototype } of classes.splice(0)) {
    // A node's `app` is that of its own tree; the facade keeps the running one under this name.
    const names = all_keys(prototype).filter((name) => name !== 'app');
    for (const name of names) offer(name, forwarder(name));
  }
}

/** Looks the app up at each call, so that it always speaks for the one that runs now. */
function forwarder(name: string) {
  return (...args: unknown[]): unknown => {
    const app = running() as unknown as Record<string, unknown>;
    const member = app?.[name];
    if (typeof member === 'function') return member.apply(app, args);
    throw new UnexpectedError('Current Lib().app() is missing function', {
      k: name,
      cur_app: String(app),
      cur_app_keys: String(all_keys(app)),
      cur_app_constructor: app?.constructor?.name,
      app_fn: String(or_throw().app),
    });
  };
}

offer('app', running);
offer('add_methods', add_methods);

export const appquery = new Proxy(running as AppQuery, {
  get(target, name) {
    if (name !== 'add_methods') offer_members();
    return Reflect.get(target, name);
  },
  has(target, name) {
    offer_members();
    return name in target;
  },
});
export default appquery;

globalThis.appquery = appquery;
