import type { LibObject } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import type * as default_lib from './default_lib';

/** Names an app, one of its versions and the temporary database that it runs on. */
export interface AppIndicator {
  appname?: string;
  app_version?: string;
  temp_db?: unknown;
}

export interface LibParameters {
  appname?: string | AppIndicator;
  app_version?: string;
  temp_db?: unknown;
  [name: string]: unknown;
}

/** A new lib object has what every app needs; loading an app adds the rest. */
type Maker = (parameters: LibParameters) => Partial<LibObject>;

type HandOver<F, R> = (lib: Partial<LibObject>, fn: F) => R;

/** A `wither` is handed a whole lib, an `extender` an extension of one. */
type LibCall<F, R> = { libName: string; libParams?: LibParameters; fn: F } & (
  | { wither: HandOver<F, R> }
  | { wither?: undefined; extender: HandOver<F, R> }
);

/** Makes lib objects, whole ones or extensions of another, by name. */
export class LibFactory {
  readonly #creators = new Map<string, Maker>();
  readonly #extenders = new Map<string, Maker>();

  registerLibCreator(name: string, creator: Maker, extender?: Maker): void {
    this.#creators.set(name, creator);
    if (extender) this.registerLibExtender(name, extender);
  }

  registerLibExtender(name: string, extender: Maker): void {
    this.#extenders.set(name, extender);
  }

  getLib(name: string, parameters: LibParameters = {}): Partial<LibObject> {
    const creator = this.#creators.get(name);
    if (!creator) throw new UnexpectedError(`No lib creator registered for ${name}`);
    return creator(flatten(parameters));
  }

  getPartialLib(name: string, parameters: LibParameters = {}): Partial<LibObject> {
    const extender = this.#extenders.get(name);
    if (!extender) throw new UnexpectedError(`No lib extender registered for ${name}`);
    return extender(flatten(parameters));
  }

  libCaller<F, R>(call: LibCall<F, R>): R {
    const { libName, libParams, fn } = call;
    if (call.wither) return call.wither(this.getLib(libName, libParams), fn);
    return call.extender(this.getPartialLib(libName, libParams), fn);
  }
}

/** An app may come as one record: its members take their own places, in the caller's record. */
function flatten(parameters: LibParameters): LibParameters {
  const app = parameters.appname;
  if (typeof app !== 'object' || app === null) return parameters;
  const { appname, app_version, temp_db } = app;
  return Object.assign(parameters, { appname, app_version, temp_db });
}

let factory: LibFactory | undefined;

export function getLibFactory(): LibFactory {
  factory ??= new LibFactory();
  return factory;
}

export function getNamedLib(name: string, parameters?: LibParameters): Partial<LibObject> {
  return getLibFactory().getLib(name, parameters);
}

/** Gives a new lib object at each call. */
export const DefaultLib = {
  get: () => getNamedLib('default') as ReturnType<typeof default_lib.get>,
};
