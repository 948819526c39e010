import type { Store } from '../data/store.ts';
import type { Mail } from './mails.ts';
import { outbox } from './outbox.ts';
import type { Push } from './pushes.ts';

interface Readers {
  on_mail?: (mail: Mail) => void;
  on_push?: (push: Push) => void;
}

/** What the app writes to its users. Here nobody sends it: whoever has started the server reads it. */
export function messages_room(store: Store, { on_mail, on_push }: Readers) {
  const mails: Mail[] = [];
  const pushes: Push[] = [];
  return {
    mails,
    pushes,
    outbox: outbox(store, {
      mail(mail) {
        mails.push(mail);
        on_mail?.(mail);
      },
      push(push) {
        pushes.push(push);
        on_push?.(push);
      },
    }),
  };
}
