import { beforeEach, expect, test, vi } from 'vitest';
import type { SearchConstraint } from '@/db/search_constraints';
import { get_all_version_messages, get_rv, to_known_version, type VersionBehaviour } from '.';

const warn = vi.hoisted(() => vi.fn());
vi.mock('@/logger', async (original) => ({ ...(await original<object>()), warn }));
vi.mock('@/geolocation/k_location', () => ({ from_address: (text: string) => ({ text }) }));
beforeEach(() => warn.mockClear());

const behaviour = (version: number) => get_rv(version) as VersionBehaviour;

test.each([
  { version: 0, too_large: true, zindex: 2003, no_user: 'NO_SUCH_USER', throws: true },
  { version: 5, too_large: true, zindex: 2003, no_user: 'NO_SUCH_USER', throws: true },
  { version: 6, too_large: false, zindex: 2003, no_user: 'NO_SUCH_USER', throws: true },
  { version: 13, too_large: false, zindex: 2003, no_user: 'INVALID_LOGIN_CREDENTIALS' },
  { version: 19, too_large: false, zindex: 2102, no_user: 'INVALID_LOGIN_CREDENTIALS' },
  { version: 30, too_large: false, zindex: 2102, no_user: 'INVALID_LOGIN_CREDENTIALS' },
])('an app of version $version keeps its behaviour', ({ version, throws = false, ...rest }) => {
  const rv = behaviour(version);
  expect(rv.fileupload_too_large(50_000_001)).toBe(rest.too_large);
  expect(rv.MAX_POPUP_ZINDEX).toBe(rest.zindex);
  expect(rv.NO_SUCH_USER).toBe(rest.no_user);
  expect(rv.throw_on_failed_pwd_reset).toBe(throws);
  expect(rv.date_code.plus_days(0, 1)).toEqual(new Date(86400000));
});

test('an app of a later version behaves as the latest known one, with one warning', () => {
  expect([31, '99'].map(to_known_version)).toEqual([30, 30]);
  expect(warn).toHaveBeenCalledTimes(1);
});

test('a version stored as a text, a fraction or something else is a whole number all the same', () => {
  const stored = [7, '30', '12.5', 3.9, -4, true, 'new', null, undefined, {}];
  expect(stored.map(to_known_version)).toEqual([7, 30, 12, 3, 0, 0, 0, 0, 0, 0]);
});

const blank = { key: 'name', constraint_type: 'equals', value: '' };
const none_of = { key: 'tag', constraint_type: 'in', value: null, self: 'custom.tag' };
const listed = { all: () => ['a'] };

test.each<[string, object, Partial<Record<'4' | '6' | '6 keeps' | '7' | '7 keeps', object>>]>([
  ['an empty value', blank, { '6 keeps': { constraint_type: 'is_empty' }, '7 keeps': {} }],
  [
    'an empty list',
    { ...none_of, value: [] },
    { '4': { value: [] }, '6': { value: [] }, '6 keeps': { value: [] }, '7 keeps': { value: [] } },
  ],
  [
    'a list value',
    { ...none_of, value: listed },
    {
      '4': { value: ['a'] },
      '6': { value: ['a'], self: 'custom.tag' },
      '6 keeps': { value: ['a'] },
      '7': { value: ['a'], self: 'custom.tag' },
      '7 keeps': { value: ['a'] },
    },
  ],
  [
    'no list at all',
    none_of,
    {
      '4': { value: [] },
      '6': { value: [] },
      '6 keeps': { constraint_type: 'return_empty_set' },
      '7 keeps': { value: [] },
    },
  ],
  [
    'a comparison with nothing',
    { key: 'age', constraint_type: 'greater than', value: null },
    {
      '6 keeps': { constraint_type: 'return_empty_set' },
      '7 keeps': { constraint_type: 'return_empty_set' },
    },
  ],
  [
    'an id without a constraint type',
    { key: '_id', value: '1x2' },
    Object.fromEntries(
      ['4', '6', '6 keeps', '7', '7 keeps'].map((name) => [name, { constraint_type: 'equals' }]),
    ),
  ],
  [
    'a distance from an address',
    { key: 'home', constraint_type: 'geographic_search', value: { range: 5, origin_address: 'x' } },
    Object.fromEntries(
      ['4', '6', '6 keeps', '7', '7 keeps'].map((name) => [
        name,
        { value: { range: 5, origin_address: { text: 'x' } } },
      ]),
    ),
  ],
])('%s as a constraint of a search', (_, entry, expected) => {
  const resolve = (version: number, keep?: boolean) =>
    behaviour(version).resolve_constraints([{ ...entry } as SearchConstraint, null], keep);
  const resolved = {
    '4': resolve(4, true),
    '6': resolve(6),
    '6 keeps': resolve(6, true),
    '7': resolve(7),
    '7 keeps': resolve(7, true),
  };
  for (const [name, constraints] of Object.entries(resolved)) {
    const one = expected[name as keyof typeof expected];
    expect(constraints, name).toEqual(one ? [expect.objectContaining(one)] : []);
  }
});

test('every version has its release note', () => {
  const messages = get_all_version_messages();
  expect(messages.map(({ id }) => id)).toEqual(Array.from({ length: 31 }, (_, id) => id));
  expect(messages.filter(({ date }) => !date).map(({ id }) => id)).toEqual([0]);
});
