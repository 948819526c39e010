/*
 * Follows one user through changes of his own record and counts how often `see_anew` is called.
 * The world has one privacy role whose condition compares `role_text` of the current user with
 * 'manager', so that field gives rights and `name_text` does not. Each step writes a user, waits,
 * and reads the count.
 */
import { expect, test, vi } from 'vitest';
import { _uid } from '@/db/current_uid';
import { value } from '../../example/app/stored_forms';
import { MemoryDB } from '../../test/memory_db';
import { open_world } from '../../test/world';
import { follow_own_rights } from './own_rights';

test('everything is asked for anew when the user has another role, and only then', async () => {
  const text = { display: 'text', value: 'text' };
  const role = value('CurrentUser', {}, { name: 'role_text' }, { name: 'equals', args: 'manager' });
  // `follow_own_rights` ends in a call on `db_instance()`, so the spy has to sit on the very
  // database that `lib` gives.
  const db = Object.assign(new MemoryDB(), { see_anew: vi.fn() });
  open_world({
    app: {
      user_types: {
        user: { fields: { role_text: text, name_text: text } },
        payment: {
          fields: {},
          privacy_role: { everyone: { permissions: {} }, managers: { condition: role } },
        },
      },
    },
    lib: { db_instance: () => db, current_user: () => db.get(_uid.get() ?? 'no_user') },
  });
  const user = (id: string, data: object) => {
    db.add('user', { [id]: data });
    db._local(id).set_latest_version(db.things.get(id)?.version, 'NOTIFIER');
  };
  user('ann', { role_text: 'manager', name_text: 'Ann' });
  user('bob', { role_text: 'cashier' });
  const times = async () => {
    // The call is put off by a timer, so a count read at once would miss it.
    await new Promise((resolve) => setTimeout(resolve, 20));
    return db.see_anew.mock.calls.length;
  };
  _uid.set('ann');
  follow_own_rights();
  // The first run only remembers the rights: there is no earlier user to compare with.
  expect(await times()).toBe(0);
  user('ann', { role_text: 'manager', name_text: 'Anna' });
  expect(await times()).toBe(0);
  // The remembered rights go from ["manager"] to ["cashier"] under the same id, which makes one
  // call.
  user('ann', { role_text: 'cashier', name_text: 'Anna' });
  expect(await times()).toBe(1);
  // Another user has another database anyway.
  _uid.set('bob');
  expect(await times()).toBe(1);
});
