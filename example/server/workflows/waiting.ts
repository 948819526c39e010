import { PromiseClass, WaitFor } from '@/u/shared/async/k_async';
import { NotReadyError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import type { SlowHost } from './host.ts';

type Name = keyof SlowHost;

/** Asks the server for what takes a while. The same question is asked once. */
export type AskSlowly = <N extends Name>(
  name: N,
  ...args: Parameters<SlowHost[N]>
) => Awaited<ReturnType<SlowHost[N]>>;

/** Runs the function from its start whenever something is there for which it had to wait. */
export async function until_ready<T>(host: SlowHost, fn: (ask: AskSlowly) => T): Promise<T> {
  const answers = new Map<string, PromiseClass<never>>();
  const ask: AskSlowly = (name, ...args) =>
    get_or_make(answers, JSON.stringify([name, args]), () =>
      follow((host[name] as (...given: unknown[]) => Promise<never>)(...args)),
    ).sync();
  while (true) {
    try {
      return fn(ask);
    } catch (thrown) {
      if (!(thrown instanceof NotReadyError)) throw thrown;
      await new Promise<void>((resolve) => WaitFor(thrown.not_ready_key as never, resolve));
    }
  }
}

function follow<T>(promise: Promise<T>): PromiseClass<T> {
  const followed = new PromiseClass<T>(undefined, 'an answer of the server');
  promise.then(
    (value) => followed.resolve(value),
    (error) => followed.reject(error),
  );
  return followed;
}
