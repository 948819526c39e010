import { PromiseClass, WaitFor } from '@/u/shared/async/k_async';
import { NotReadyError, UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';

/** What a run wants to know and doesn't at once. Each is asked for once, by the name it is given. */
export class Waits {
  private readonly answers = new Map<string, PromiseClass<unknown>>();
  private unasked: Array<() => void> = [];

  /** Gives the answer. Before it is there, this throws what `until_ready` waits by. */
  get<T>(name: string, ask: () => T | PromiseClass<T> | Promise<T>): T {
    const answer = get_or_make(this.answers, name, () => {
      const awaited = new PromiseClass<T>(undefined, name);
      this.unasked.push(() => follow(ask, awaited));
      return awaited;
    });
    return answer.sync() as T;
  }

  /**
   * Runs the function from its start whenever something is there for which it had to wait. What it
   * wants is asked for `around` nothing but the question: the function has given way by then.
   */
  async until_ready<T>(fn: () => T, around: (ask: () => void) => void): Promise<T> {
    while (true) {
      try {
        return fn();
      } catch (thrown) {
        if (!(thrown instanceof NotReadyError)) throw thrown;
        const answers = [...this.answers.values()];
        if (!answers.some((answer) => answer.ready_key() === thrown.not_ready_key)) {
          throw new UnexpectedError('A step waits for what the server does not have');
        }
        for (const ask of this.unasked.splice(0)) around(ask);
        await new Promise<void>((resolve) => WaitFor(thrown.not_ready_key as never, resolve));
      }
    }
  }
}

function follow<T>(ask: () => T | PromiseClass<T> | Promise<T>, answer: PromiseClass<T>): void {
  try {
    const given = ask();
    if (!(given instanceof Promise)) answer.resolve(given);
    else given.then(answer.resolve.bind(answer), answer.reject.bind(answer));
  } catch (error) {
    answer.reject(error);
  }
}
