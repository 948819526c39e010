/*
 * Checks how a plugin's calls and types reach expressions, using a made-up weather plugin in place
 * of a real one. Each test starts with a new world in which only that plugin can be found. The ask
 * helper stores an expression, shrinks it and evaluates it, giving back the value and its type id;
 * the second test instead reads a call as a message of a user.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { value } from '../../../example/app/stored_forms';
import { open_world } from '../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { StaticObject } from '@/db/values/StaticObject';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate } from '@/lang/evaluation/evaluator';
import { shrink_object } from '@/lang/json/shrinks';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { initialize } from '@/services/shared/plugin_getter';

/**
 * Made of `api`, the plugin's id and the type's name within the plugin, `day.short`, which itself
 * contains a dot.
 */
const DAY = 'api.weather.day.short';
const day = {
  display: () => 'Day',
  get_message_names: () => ['sky'],
  get_message: (name: string) =>
    name === 'sky' ? { description: "'s sky", ret_ktype: 'text', is_lookup: true } : undefined,
  convert_to_kestro_instance: (sky: string) => new StaticObject({ sky }, null, DAY),
};

let is_authenticated: boolean;
/** A call answers with what it was asked. */
const call = (ktype_id: string, is_list = false) => ({
  ktype_id,
  is_list,
  display: () => 'forecast',
  get_ktype_id: () => (is_list ? `list.${ktype_id}` : ktype_id),
  is_authenticated: () => is_authenticated,
  // Asked about a thing, the call answers with its id; otherwise with the `sky` property. This
  // lets a test see which of the two reached it.
  execute: (input: AuthorValue, { sky }: AuthorValue) => input?._id() ?? sky,
});
/**
 * Only the first dot of a provider separates plugin and call, so `weather.day.next` finds
 * `day.next` here.
 */
const calls: Record<string, object> = {
  'day.next': call(DAY),
  days: call(DAY, true),
  odd: call('user'),
  mood: call(DAY),
};
const plugin = {
  get_call: (name: string) => calls[name],
  get_ktype: (name: string) => (name === 'day.short' ? day : undefined),
  get_public_ktypes: () => ['day.short'],
  get_ktypes: () => ({ 'day.short': { full_name: DAY } }),
};

beforeEach(() => {
  is_authenticated = true;
  initialize((_, id) => (id === 'weather' ? plugin : undefined));
  open_world({
    app: { settings: { client_safe: { plugins: { weather: '1.0.0' } } } },
    lib: { appname: () => 'test-app' },
  });
  // No plugin `lost` exists, so the second name also covers a call whose plugin can't be found.
  vi.spyOn(or_throw().app(), 'get_user_calls').mockReturnValue(['weather-mood', 'lost-mood']);
});

function ask(provider: string, properties = {}, ...operators: object[]): AuthorValue[] {
  const stored = value('GetDataFromAPI', { provider, ...properties }, ...(operators as never[]));
  return evaluate(shrink_object(stored), {});
}
const sky = { name: 'sky' };

test('what a call gives has the type that its plugin tells', () => {
  expect(ask('weather.day.next', { sky: 'blue' }, sky)).toEqual(['blue', 'text']);
  // The text is iterated as a list, one day for each character, and reading `sky` from the list
  // gives both letters.
  expect(ask('weather.days', { sky: 'ab' }, sky)[0].all()).toEqual(['a', 'b']);
  expect(ask('weather.days')[0].all()).toEqual([]);
  expect(ask('weather.lost')).toEqual([null, 'null']);
  expect(() => ask('weather.odd')).toThrow('value user missing convert_to_kestro_instance');
  is_authenticated = false;
  // Without credentials the call isn't executed, yet its type is still known.
  expect(ask('weather.day.next', { sky: 'blue' })).toEqual([null, DAY]);
  expect(ktypes.list('api').map((type) => type.id())).toEqual([DAY]);
});

test('a plugin tells something about a user', () => {
  const type = ktypes.get('user');
  expect(type.plugin.get_message_names()).toContain('mood');
  const mood = type.get_message('mood');
  // The user becomes the call's input, so the day's sky is the user's id.
  expect(mood.evaluate(or_throw().db_instance().get('ann')).child('sky').get()).toBe('ann');
  expect(mood.evaluate(null)).toBe(null);
});
