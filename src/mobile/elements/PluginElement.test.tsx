// @vitest-environment happy-dom
import '@/mobile/prelude';
import * as React from 'react';
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { register_logger } from '@/logger';
import { user_types } from '../../../example/app/data.ts';
import { draw, settle } from '../../../test/draw';
import type { MemoryDB } from '../../../test/memory_db.ts';
import { open_element } from '../../../test/plugins.ts';
import { PluginElement } from './PluginElement';

/**
 * Takes the place of the app's logger, so that a test can tell whether a failure was reported and
 * how.
 */
const log = vi.fn();
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
  // The component's code takes React from `props.context.libraries.react`, and PluginElement
  // copies this object into the libraries when it makes the component. It has to be set before the
  // first draw, and be the React that draws, or the hooks in that code wouldn't work.
  globalThis.plugin_context = { react: React };
});

/** Draws an element whose component has this body. Things are found by `find`. */
async function draw_code(body: string, properties: object = {}) {
  const field = { name: 'full', caption: 'Full', editor: 'DynamicValue', value: 'text' };
  const { element } = open_element(
    {
      display: 'Rating',
      platform_type: 'mobile',
      add_is_visible: true,
      fields: { full: field, book: { ...field, name: 'book', value: 'custom.book' } },
      code: {
        rn_component: {
          fn: `function(props) {
            const { createElement, useState, useEffect } = props.context.libraries.react;
            ${body}
          }`,
        },
      },
    },
    { app: { user_types }, lib: { current_user: () => find('ida') } },
    properties,
  );
  const db = or_throw().db_instance() as unknown as MemoryDB;
  // `current_user` above reaches this through its closure, so nobody may ask for the user before
  // this line has run.
  const find = (id: string): AuthorValue => db.get(id);
  // Drawing is a step of its own, so that a test can fill the database first.
  return { db, element, show: () => draw(<PluginElement instance={element} />) };
}

/**
 * The second round waits for work that the first one has set off.
 */
const settled = async () => {
  await settle();
  await settle();
};

test('a component is drawn again for what it reads itself, and keeps its own state', async () => {
  const { db, show } = await draw_code(`
    const [start] = useState(() => props.context.currentUser.get('name_text'));
    return createElement('p', {}, start + ' is ' + props.context.currentUser.get('name_text'));`);
  db.add('user', { ida: { name_text: 'Ida' } });
  const drawn = await show();
  await settled();
  expect(drawn.text()).toBe('Ida is Ida');
  // `start` was fixed by the first draw. "Ida is Ada" therefore shows a new draw of the same
  // component; one that was mounted anew would say "Ada is Ada".
  db.get('ida').child('name_text').set('Ada');
  await settled();
  expect(drawn.text()).toBe('Ida is Ada');
  expect(log).not.toHaveBeenCalled();
});

test('while data are loading, what was drawn last stays', async () => {
  const { db, show } = await draw_code(`
    const [asks, ask] = useState(false);
    const told = asks ? props.context.currentUser.get('name_text') : 'Nobody';
    return createElement('button', { onClick: () => ask(true) }, told);`);
  db.add('user', { ida: { name_text: 'Ida' } });
  const drawn = await show();
  // The name hasn't been read by the component so far. The click makes it ask while the database
  // holds its answers back.
  db.hold();
  await act(async () => drawn.place.querySelector('button')?.click());
  await settled();
  // A button may still be in the document but hidden by `display: none`, so such ones don't count.
  const visible = () =>
    [...drawn.place.querySelectorAll('button')]
      .filter((one) => one.style.display !== 'none')
      .map((one) => one.textContent);
  // The state `asks` has been set by now, yet the name isn't there, so the former text has to
  // remain.
  expect(visible()).toEqual(['Nobody']);
  db.release();
  // The answer may need more than one round to arrive, so this asks repeatedly and settles before
  // each look.
  await expect.poll(() => settled().then(visible)).toEqual(['Ida']);
  expect(log).not.toHaveBeenCalled();
});

test('code that fails is told as such, and has another try when what it read has changed', async () => {
  // Keeps the expected failure out of the output of the tests.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { db, show } = await draw_code(`
    const name = props.context.currentUser.get('name_text');
    return createElement('p', {}, name.toUpperCase(), props.missing?.name);`);
  // With null for a name `toUpperCase` throws, so the first draw fails.
  db.add('user', { ida: { name_text: null } });
  db.get('ida').child('name_text').get();
  const drawn = await show();
  await settled();
  expect(drawn.text()).toBe('');
  // The whole list is compared, so a second report of the same failure would break the test.
  expect(log.mock.calls.map(([, message, data]) => [message, data.display])).toEqual([
    ['plugin evaluation error', expect.stringContaining('The plugin Stars / element Rating threw')],
  ]);
  // The name that the failed draw had read changes, which is reason enough for another try.
  // `props.missing?.name` is undefined and adds no text.
  db.get('ida').child('name_text').set('Ida');
  await settled();
  expect(drawn.text()).toBe('IDA');
});
