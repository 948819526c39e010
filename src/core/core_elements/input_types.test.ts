/*
 * Opens single inputs in a small test world and checks them from outside, through their states and
 * messages. The cases cover which values are valid, what an input begins with, when a remembered
 * login address is filled in, and which messages a setup offers; a last table checks the locale of
 * the date picker. Most of them go through `open`, which takes the real definition from the
 * registry that importing `.` fills. The prelude stands first because imports are evaluated in
 * order.
 */
import '@/mobile/prelude';
import { expect, test } from 'vitest';
import '.';
import { get_remember_email_key } from '@/client/login_utilities';
import type { ElementInstance } from '@/core/element_instance';
import type { MessageSpec } from '@/lang/contracts/message';
import { local_storage_put } from '@/u/client_storage';
import { open_view, type StoredElements } from '../../../test/world';
import { registered_elements } from './core_elements_utilities/element_registry';
import { get_datepicker_locale } from './shared/datepicker_locales';

/**
 * Reaches the inputs as a setting of the app. With six characters and a special one required,
 * 'longer' fails for want of the latter and 'sh!' for its length, while the é in 'longér' is
 * enough.
 */
const policy = { have_pw_policy: true, pw_length: 6, pw_require_special_char: true };

/**
 * Builds a view with a single element, whose id is `input`, and returns its instance. The
 * workflows below refer to it by that id, so the key and their `element_id` have to agree.
 */
function open(type: string, properties: object, workflows?: StoredElements): ElementInstance {
  const [input] = open_view(
    { input: { type, properties } },
    {
      definitions: {
        [`Element:${type}`]: registered_elements[type],
        'Action:LogIn': { field_names: { email: {} } },
      },
      workflows,
      app: { settings: { client_safe: policy } },
      lib: {
        appname: () => 'shop',
        app_version: () => 'test',
        // Decides which moment a typed date means: '2024-03-05' is midnight in Paris, which is
        // 23:00 UTC on 4 March.
        current_timezone: () => 'Europe/Paris',
        // Nobody is logged in, as otherwise no remembered address would be offered. The cast
        // admits an object with just the one method that is needed.
        current_user: () => ({ is_logged_in: () => false }) as never,
      },
    },
  ).children;
  return input as ElementInstance;
}

/**
 * Months count from zero, so `date(5)` is 5 March 2024 in UTC.
 */
const date = (day: number) => Date.UTC(2024, 2, day);
const range = { have_a_numerical_range: true, min_range_value: 0, max_range_value: 1 };
const required = { mandatory: true };

// Each row gives type, properties, entered value and whether it is valid. Some rows differ only in
// what counts as empty: a mandatory `Input` rejects two spaces, while a `MultiLineInput` accepts a
// line break. For a mandatory `DateInput` 0 is a date, and for a `Dropdown` it is a choice.
test.each<[string, object, unknown, boolean]>([
  ['Input', required, '  ', false],
  ['Input', {}, '  ', true],
  ['Input', { content_format: 'email' }, 'ann@shop.example', true],
  ['Input', { content_format: 'email' }, 'ann', false],
  ['Input', { content_format: 'password' }, 'short', true],
  ['Input', { content_format: 'password', check_password_policy: true }, 'longer', false],
  ['Input', { content_format: 'password', check_password_policy: true }, 'long er:', false],
  ['Input', { content_format: 'password', check_password_policy: true }, 'longér', true],
  ['Input', { content_format: 'password', check_password_policy: true }, 'sh!', false],
  ['Input', { content_format: 'appname_validate' }, 'My-App', true],
  ['Input', { content_format: 'appname_validate' }, 'my_app', false],
  ['Input', { content_format: 'us_phone' }, 'anything', true],
  ['Input', { content_format: 'int_number' }, '12.0', false],
  ['Input', { content_format: 'int_number' }, 12, true],
  ['Input', { content_format: 'percentage', ...range }, '50', true],
  ['Input', { content_format: 'percentage', ...range }, 1.5, false],
  ['Input', { content_format: 'float_number', ...range, min_range_value: 10 }, 99, true],
  ['Input', { content_format: 'date' }, new Date(Number.NaN), false],
  ['Input', { content_format: 'date' }, new Date(0), true],
  ['Input', { content_format: 'geographic_address' }, () => ({ lat: 52.5, lng: 13.4 }), true],
  ['Input', { content_format: 'geographic_address' }, () => null, false],
  ['Input', { content_format: 'geographic_address' }, () => '', true],
  ['Input', { content_format: 'nosuch' }, 'anything', true],
  ['MultiLineInput', required, '\n', true],
  ['MultiLineInput', required, '', false],
  ['Checkbox', required, false, false],
  ['Checkbox', required, true, true],
  ['DateInput', required, null, false],
  ['DateInput', required, 0, true],
  ['Dropdown', required, 0, true],
  ['FileInput', required, '', false],
  ['AutocompleteDropdown', required, null, false],
  ['AutocompleteDropdown', { choices_style: 'geographic_places' }, () => null, false],
])('%s with %j and the value %s: valid is %s', (type, properties, value, is_valid) => {
  const input = open(type, properties);
  // The value arrives as if a user had entered it, and the state holds the opposite of the last
  // column.
  input.message('user_change', value);
  expect(input.state('is_invalid')).toBe(!is_valid);
});

// In the row with the teacup, 'Tea ' takes four units and the cup two. A cut at five would split
// the cup, so it goes as a whole. Among the dates the earliest one wins over the latest: with
// content on the 5th, a maximum on the 1st and a minimum on the 3rd, the result is the 3rd. A
// minimum alone does not fill an empty input.
test.each<[string, object, unknown]>([
  ['Input', { content: '12.5 kg', content_format: 'int_number' }, 13],
  ['Input', { content: 'a lot', content_format: 'int_number' }, null],
  ['Input', { content: '2024-03-05', content_format: 'date' }, new Date('2024-03-05T00:00+01:00')],
  [
    'Input',
    { content: 'Middlemarch', limit_number_of_characters: true, character_limit: 6 },
    'Middle',
  ],
  ['Input', { content: 'Tea 🍵', limit_number_of_characters: true, character_limit: 5 }, 'Tea '],
  ['MultiLineInput', { content: 'Emma' }, 'Emma'],
  ['Checkbox', { contents: 'checked' }, true],
  ['Checkbox', {}, false],
  ['Checkbox', { contents: 'dynamic', dynamic: true }, true],
  ['DateInput', { content: date(5), min_date: date(10) }, date(10)],
  ['DateInput', { content: date(5), max_date: date(1) }, date(1)],
  ['DateInput', { content: date(5), max_date: date(1), min_date: date(3) }, date(3)],
  ['DateInput', { content: 0, min_date: date(1) }, date(1)],
  ['DateInput', { content: 0 }, 0],
  ['DateInput', { min_date: date(1) }, null],
  ['AutocompleteDropdown', { choices_style: 'static', choices: 'a\n b', default: 'b' }, 'b'],
  ['AutocompleteDropdown', { choices_style: 'static', choices: 'a\n b', default: 'c' }, null],
  ['PictureInput', { src: 'https://shop.example/a.png' }, 'https://shop.example/a.png'],
])('%s with %j begins with %s', (type, properties, value) => {
  // `toEqual` compares dates by their time, and it tells null from undefined, so an input that
  // begins empty has to give null.
  expect(open(type, properties).state('value')).toEqual(value);
});

test('somebody who logs in finds his address, where the login reads it', () => {
  // Makes one workflow with a `LogIn` action for each id, in the order given. The order matters,
  // as only the first such action is looked at: 'other' before 'input' yields no address.
  const logs_in = (...emails: string[]) => ({
    login: {
      type: 'Pressed',
      actions: emails.map((element_id) => ({
        type: 'LogIn',
        properties: { email: { type: 'GetElement', properties: { element_id } } },
      })),
    },
  });
  const email = { content_format: 'email' };
  const begins_with = (properties: object, workflows?: StoredElements) =>
    open('Input', properties, workflows).state('value');
  open('Input', {});
  // Stored before the views below are opened, since their starting content is what reads it.
  local_storage_put(get_remember_email_key(), { email: 'ann@shop.example' });
  // In turn: the address is filled in; the author's content wins over it; the first login reads
  // another input; the format is not email; no workflow logs in.
  expect([
    begins_with(email, logs_in('input')),
    begins_with({ ...email, content: 'bob@shop.example' }, logs_in('input')),
    begins_with(email, logs_in('other', 'input')),
    begins_with({}, logs_in('input')),
    begins_with(email),
  ]).toEqual(['ann@shop.example', 'bob@shop.example', null, null, null]);
});

test('what an input offers depends on how it is set up', () => {
  const offers = (type: string, properties: object) => {
    const messages: Record<string, MessageSpec> = {};
    const { element } = open(type, properties);
    element.add_specific_messages(messages);
    const { description, ret_ktype } = messages.get_data as MessageSpec;
    // Relies on `get_data` being the first message added: its description and type are listed in
    // full, and `slice(1)` drops its name from the rest.
    return [description, (ret_ktype as { id(): string }).id(), ...Object.keys(messages).slice(1)];
  };
  expect([
    offers('Input', { content_format: 'percentage' }),
    offers('Input', { content_format: 'password' }),
    offers('Checkbox', {}),
    offers('FileInput', {}),
    offers('AutocompleteDropdown', { choices_style: 'geographic_places' }),
  ]).toEqual([
    ["'s value", 'number'],
    ["'s value", 'text', 'get_pw_strength'],
    [' is checked', 'sys.bool', 'get_not_data'],
    ["'s value", 'file', 'get_loading_status', 'get_file_size', 'get_upload_percent'],
    ["'s value", 'geographic_address', 'get_place_name'],
  ]);
});

// A region without a file of its own falls back to another of its language, as Austrian German
// does to `de_DE`. The small letters in `fa_ir` are part of the expected name. Undefined means
// that no file is loaded.
test.each([
  ['de_AT', 'de_DE'],
  ['zh_TW', 'zh_TW'],
  ['pt_AO', 'pt_PT'],
  ['fa_IR', 'fa_ir'],
  ['en_GB', undefined],
  ['sw_KE', undefined],
])('for the language %s the date picker of a web page loads %s', (iso_code, file) => {
  // This global outlives the test, but each row sets it anew before it is read.
  globalThis.language_data = { chosen: { iso_code } } as typeof globalThis.language_data;
  expect(get_datepicker_locale('chosen')).toBe(file);
});
