/*
 * Checks that type ids are told apart by prefix alone. The first test builds one id of each kind,
 * runs every predicate over all of them and takes them apart again without a warning; the second
 * covers an id of the wrong kind.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import * as logger from '@/logger';
import {
  api_type,
  api_type_inner,
  custom_type,
  custom_type_name,
  is_api_type,
  is_custom_type,
  is_list,
  is_option_set,
  is_static_type,
  list_element_type,
  list_type,
  option_set_name,
  option_set_type,
  static_type,
} from './ktype_ids';

/**
 * Silences the logger and records its calls; mockClear before each test drops the calls but keeps
 * the silence.
 */
const warn = vi.spyOn(logger, 'warn').mockImplementation(() => {});
beforeEach(() => warn.mockClear());

test('each kind is built, known and taken apart by its prefix', () => {
  const ids = {
    list: list_type('text'),
    custom: custom_type('order'),
    static: static_type('device'),
    api: api_type('weather.Forecast'),
    option: option_set_type('size'),
  };
  expect(ids).toEqual({
    list: 'list.text',
    custom: 'custom.order',
    static: 'custom.static.device',
    api: 'api.weather.Forecast',
    option: 'option.size',
  });
  // 'user', 'list' and the empty text join the built ids as near misses: 'list' without its dot is
  // no list.
  const passing = (test: (id: string) => boolean) =>
    Object.values(ids).concat('user', 'list', '').filter(test);
  expect(passing(is_list)).toEqual([ids.list]);
  expect(passing(is_custom_type)).toEqual([ids.custom, ids.static]);
  expect(passing(is_static_type)).toEqual([ids.static]);
  expect(passing(is_api_type)).toEqual([ids.api]);
  expect(passing(is_option_set)).toEqual([ids.option]);
  expect(is_list(undefined)).toBe(false);

  // One prefix goes at a time, so 'list.list.text' gives 'list.text'.
  expect(list_element_type(list_type(ids.list))).toBe(ids.list);
  expect(custom_type_name(ids.static)).toBe('static.device');
  expect(custom_type_name('user')).toBe('user');
  expect(api_type_inner(ids.api)).toBe('weather.Forecast');
  expect(option_set_name(ids.option)).toBe('size');
  expect(warn).not.toHaveBeenCalled();
});

test('an id of another kind is cut all the same, with a warning', () => {
  // The cut goes by length: 'custom.' happens to be as long as 'option.', so a whole name is left.
  // From 'list.text' the same call would leave 'xt'.
  expect(option_set_name('custom.order')).toBe('order');
  expect(warn.mock.calls).toEqual([
    ['ktype_ids assertion failure!', { function: 'option_set', ktype_id: 'custom.order' }],
  ]);
});
