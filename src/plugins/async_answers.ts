import type { AuthorValue } from '@/lang/contracts/values';
import { ensure_ready, type Key, MakeKey } from '@/u/shared/async/k_async';

type Ask = (callback: (error?: unknown, result?: AuthorValue) => void) => void;
interface Answer {
  is_there: Key;
  value?: AuthorValue;
}

/**
 * What asynchronous work of plugin code has given, by the text of the function that does it: code that
 * runs again, since the answer is there, finds it so.
 */
export class AsyncAnswers {
  private readonly answers = new Map<string, Answer>();

  /** `asker` keeps apart who may ask by the same text. An error is an answer, too. */
  get(ask: Ask, asker = ''): AuthorValue {
    const call = `${ask}${asker}`;
    const answer = this.answers.get(call) ?? this.start(ask, call);
    ensure_ready(answer.is_there, false);
    return answer.value;
  }

  private start(ask: Ask, call: string): Answer {
    const answer: Answer = { is_there: MakeKey(null, `Pluginservice.context.async ${call}`) };
    this.answers.set(call, answer);
    try {
      ask((error, result) => {
        answer.value = error || result;
        answer.is_there.turn();
      });
    } catch (failure) {
      // Nobody will call back. What failed, or waits for data itself, is asked again.
      this.answers.delete(call);
      throw failure;
    }
    return answer;
  }
}
