/*
 * Merges an older version of an app with the newest, runs the result on a test server and counts
 * the notes that its workflow leaves behind. Conditions that ask about the user must hold for the
 * older version as well, while those that ask only about the view must not stop it. Where no right
 * has changed, the older definition itself has to come back.
 */
import { expect, test } from 'vitest';
import { call, open_server_world } from '../../../test/server_world.ts';
import { actions, new_thing, type Step, with_ids, workflow } from '../../../test/workflows.ts';
import { followed_by, type Stored, value } from '../../app/stored_forms.ts';
import { reference } from '../references.ts';
import { with_current_rights } from './current_rights.ts';

const field = (type: string) => ({ display: type, value: type });
/**
 * Each step writes its own index as the text, so the stored notes tell which steps ran. Without a
 * condition the property is left out altogether.
 */
const note = (text_text: string, condition?: unknown): Step => {
  const [type, properties] = new_thing('note', { text_text });
  return [type, condition === undefined ? properties : { ...properties, condition }];
};
const is_staff = value('CurrentUser', {}, 'is_staff_boolean', 'is_true');
const is_signed_in = value('CurrentUser', {}, 'logged_in');
/**
 * Asks about an element of the view and not about the user, so it is no right.
 */
const is_ticked = value('GetElement', { element_id: 'box' }, 'is_checked');

const has_paid = value('CurrentUser', {}, 'paid_until_date', {
  name: 'greater_than',
  args: value('PageData', { name: 'Current Date/Time' }),
});

/** A view whose event and actions have these conditions. */
const app = (user: Stored, ...[event, ...steps]: unknown[]) => ({
  _id: 'test-app',
  app_version: 'live',
  user_types: { user: { fields: user }, note: { fields: { text_text: field('text') } } },
  workflows: with_ids({
    tap: workflow(
      'ButtonClicked',
      event === undefined ? {} : { condition: event },
      actions(...steps.map((condition, at) => note(String(at), condition))),
    ),
  }),
});

test('who names an older version needs the rights that the newest asks for', async () => {
  const older = app({}, undefined, is_signed_in, undefined, undefined, undefined, undefined);
  // Step 4 joins both kinds: the boss passes it without any box and ann does not, so only its
  // staff half counts.
  const newest = app(
    { is_staff_boolean: field('boolean'), paid_until_date: field('date') },
    is_signed_in,
    is_staff,
    is_staff,
    is_ticked,
    has_paid,
    followed_by(is_ticked, { name: 'and_', args: is_staff }),
  );
  // The server takes the merged user types, too: the older version has no user fields, but the new
  // conditions read two.
  const { user_types, workflows } = with_current_rights(older as never, newest as never);
  const server = open_server_world({ user_types, workflows: workflows as never });
  const user = (id: string, more: object) => ({
    id,
    type: 'user',
    changes: { user_signed_up: true, ...more },
  });
  // A day ahead, so `has_paid` holds for the boss throughout the test; ann has no such date and
  // fails it.
  const tomorrow = Date.now() + 24 * 60 * 60_000;
  const boss = { is_staff_boolean: true, paid_until_date: tomorrow };
  server.store.write([user('ann', {}), user('boss', boss)]);
  const texts = () => server.store.things('live', 'custom.note').map(({ data }) => data?.text_text);
  const tap = (id?: string) => {
    const draws = { uid_generator: { timestamp: Date.now(), seed: texts().length } };
    // Opens a session directly, without a login workflow. Without an id no cookie is sent, and a
    // visitor asks.
    return server.start([call('tap', draws)], { cookie: id && server.hosts.sessions.open(id) });
  };
  const [visitor] = (await tap()).outcomes;
  expect([visitor.outcome, texts()]).toEqual(['event_failed', []]);
  await tap('ann');
  // The box is of today's view: phones that run the older version have none.
  expect(texts()).toEqual(['2']);
  await tap('boss');
  // Ann's "2" is still stored, so the boss's five notes make six. Sorting keeps the check free of
  // the order in the store.
  expect(texts().sort()).toEqual(['0', '1', '2', '2', '3', '4']);
});

test('what only its maker may do since, he alone does with an older version, too', async () => {
  const is_there = value('CurrentPageItem', {}, 'is_not_empty');
  // Compares the maker of the shown thing with whoever asks, so it depends on the user, unlike
  // `is_there`, which holds for both.
  const is_own = value('CurrentPageItem', {}, 'Created By', {
    name: 'equals',
    args: value('CurrentUser'),
  });
  const served = with_current_rights(
    app({}, undefined, is_there) as never,
    app({}, undefined, is_own) as never,
  );
  const server = open_server_world({
    user_types: served.user_types,
    workflows: served.workflows as never,
    properties: { page_item_type: 'custom.note' },
  });
  const user = (id: string) => ({ id, type: 'user', changes: {} });
  const made_by_ann = { text_text: 'of ann', 'Created By': reference('ann') };
  server.store.write([
    ...[user('ann'), user('bob')],
    { id: 'shown', type: 'custom.note', changes: made_by_ann },
  ]);
  const values = { CurrentPageItem: reference('shown') };
  const client_state = { values, element_state: {}, other_data: {} };
  // The order matters, as the counts include the note that is shown: bob adds none and leaves 1,
  // then ann adds one and makes it 2.
  for (const [id, notes] of [
    ['bob', 1],
    ['ann', 2],
  ] as const) {
    await server.start([call('tap', { client_state })], {
      cookie: server.hosts.sessions.open(id),
    });
    expect(server.store.things('live', 'custom.note')).toHaveLength(notes);
  }
});

test('an edit that changes no rights leaves the older version as it was', () => {
  const older = app({}, is_signed_in, undefined) as never;
  const newest = app({}, is_signed_in, is_ticked);
  // `toBe` asks for the very same object, not for an equal copy.
  expect(with_current_rights(older, newest as never)).toBe(older);
});
