/*
 * Checks the file and image types through their operators and their conversions for plugin code.
 * The tables list an operator, a value, what the operator is given and the expected result, and
 * `operate` runs each row. The stubbed `window` and the installed test lib have to be in place
 * before any row runs.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import client_config from '@/client_config';
import * as ktypes from '@/lang/ktypes';
import { get_file_cdn_url } from '@/shared/file_cdn';
import { install_test_lib, type OperatorCase, operate } from '../../../../test/data_types';

// Where a window exists, the code runs on a phone or in a page.
vi.hoisted(() => vi.stubGlobal('window', {}));
beforeAll(() => {
  install_test_lib();
});

/**
 * An address without a protocol, under the configured file host, which makes it one of the app's
 * own files. `outside` lies on a foreign host.
 */
const stored = `//${client_config.user_file_url}f1/photo.png`;
const outside = 'https://images.example/a.png';

// A file name is the last part of the path, decoded where that is possible: '%20' becomes a space,
// while '100%' is no valid escape and stays. Slashes after '?' or '#' do not count.
test.each<OperatorCase>([
  ['file_name', `${outside}/my%20photo.png`, null, 'my photo.png'],
  ['file_name', 'https://files.example/100%', null, '100%'],
  ['file_name', `${outside}?u=/x/y`, null, 'a.png'],
  ['file_name', `${outside}#page=2/3`, null, 'a.png'],
  ['file_name', 5, null, ''],
  ['saved_s3', outside, null, outside],
  [
    'saved_s3',
    `//${client_config.user_file_url}../f1/a.png`,
    null,
    `//${client_config.user_file_url}f1/a.png`,
  ],
  ['saved_s3', 'blob:https://here/1', null, ''],
  ['saved_s3', 'photo.png', null, ''],
  ['to_base64', outside, null, ''],
  ['not_equals', outside, outside, false],
  ['is_empty', '', null, true],
])('file: %s of %j with %j', (operator, value, given, result) => {
  expect(operate('file', operator, value, given)).toEqual(result);
});

// Here the third entry holds the operator's properties. In the last row `w=5` is kept, `q=1` gives
// way to the default 75, and the default colour loses its '#'. An outside address and an svg come
// back unchanged.
test.each<OperatorCase>([
  ['imgix_treatment', outside, { blur: true }, outside],
  ['imgix_treatment', `${stored}.svg`, { blur: true }, `${stored}.svg`],
  ['imgix_treatment', null, null, ''],
  [
    'imgix_treatment',
    stored,
    { auto_enhance: true, red_eye: true, blur: true, q: null },
    `${stored}?auto=enhance%2Credeye&blur=100`,
  ],
  ['imgix_treatment', `${stored}?w=5&q=1`, { mono: true }, `${stored}?w=5&q=75&mono=3498db`],
])('image: %s of %j with %j', (operator, value, given, result) => {
  expect(operate('image', operator, value, given)).toEqual(result);
});

test('an image saved to the storage is a file', () => {
  expect(ktypes.get('image').get_message('saved_s3').ret_ktype_id()).toBe('file');
});

test('plain values of plugin code', () => {
  const [file, image] = [ktypes.get('file'), ktypes.get('image')];
  // Zero counts as empty for a file but is refused for an image, as the next expectation shows.
  expect([file.JS_to_kestro(0), image.JS_to_kestro(''), file.get_JS_object('')]).toEqual([
    '',
    '',
    null,
  ]);
  expect(() => image.JS_to_kestro(0)).toThrow('Expected a image url as a string, but got a number');
  expect(() => file.JS_to_kestro({})).toThrow('Expected a file url as a string, but got a object');
});

test('every app has a file host of its own', () => {
  expect(get_file_cdn_url('test-app')).toMatch(/^[0-9a-f]{32}\..+\/$/);
  expect(get_file_cdn_url('test-app')).not.toBe(get_file_cdn_url('other'));
});
