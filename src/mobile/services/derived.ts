import type { AuthorValue } from '@/lang/contracts/values';
import { UnexpectedError } from '@/u/shared/errors';

/** One index over the whole app, made by the server and shipped with the app data. */
export class RunDerived<T = AuthorValue> {
  private readonly _content: T;

  constructor(content: T) {
    this._content = content;
  }

  content(): T {
    return this._content;
  }

  set_app(_app: unknown): void {}
}

export function get(function_name: string, ...args: unknown[]): RunDerived {
  const results = globalThis.kestro_run_derived ?? {};
  const key = JSON.stringify({ function_name, args });
  const result = Object.hasOwn(results, key) && results[key];
  if (!result) {
    throw new UnexpectedError('Derived not included in package', { function_name, args });
  }
  return new RunDerived(result);
}
