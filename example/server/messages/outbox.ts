import type { Store } from '../data/store.ts';
import { print_log } from '../log.ts';
import type { Mail } from './mails.ts';
import type { Push } from './pushes.ts';

/** What brings messages to those who read them. */
export interface Post {
  mail(mail: Mail): void;
  push(push: Push): void;
}

type Message = { mail: Mail } | { push: Push };

export type Outbox = ReturnType<typeof outbox>;

/**
 * What the app has written to somebody leaves as soon as the step that writes it stays. Until then it
 * stands in the store: a server that was killed meanwhile sends it when it is back, and may then send
 * twice what had just left.
 */
export function outbox(store: Store, post: Post) {
  const kept = store.kept<Message>('message');
  let last = 0;

  function leave(key: string, message: Message): void {
    if ('mail' in message) post.mail(message.mail);
    else post.push(message.push);
    try {
      kept.drop(key);
    } catch (error) {
      print_log('error', 'What was sent may be sent again after a restart', error);
    }
  }
  function put(message: Message): void {
    last = Math.max(last + 1, Date.now() * 1000);
    const key = String(last);
    kept.put(key, message);
    store.when_it_stays(() => leave(key, message));
  }

  return {
    mail: (mail: Mail) => put({ mail }),
    push: (push: Push) => put({ push }),
    /** For the start of the server. */
    send_rest(): void {
      for (const [key, message] of kept.under('')) leave(key, message);
    },
  };
}
