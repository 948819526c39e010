/*
 * Follows mails from the step that writes them to the post, with a flag that makes the post throw
 * as if the process had died there.
 */
import { expect, test } from 'vitest';
import { open_store } from '../data/store.ts';
import { outbox } from './outbox.ts';

const mail = (subject: string) => ({ to: 'ida@example.com', subject, body: '' });

test('a message leaves when what has written it stays, also of a server that was killed in between', () => {
  const store = open_store();
  const sent: string[] = [];
  let is_dead = false;
  // Each call makes a new outbox over the same store, as a restart does.
  const start = () =>
    outbox(store, {
      mail({ subject }) {
        if (is_dead) throw new Error('The process has died');
        sent.push(subject);
      },
      push() {},
    });
  const first = start();
  const refused = () =>
    store.together(() => {
      first.mail(mail('refused'));
      throw new Error('No stock');
    });
  expect(refused).toThrow('No stock');
  store.together(() => {
    first.mail(mail('receipt'));
    expect(sent).toEqual([]);
  });
  expect(sent).toEqual(['receipt']);

  is_dead = true;
  // The post throws before the outbox drops the message, so it stays in the store.
  expect(() => store.together(() => first.mail(mail('lost')))).toThrow('died');
  is_dead = false;
  start().send_rest();
  // Finds nothing: the first call dropped what it sent.
  start().send_rest();
  expect(sent).toEqual(['receipt', 'lost']);
});
