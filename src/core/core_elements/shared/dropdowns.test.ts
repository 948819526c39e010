/*
 * Opens a page with a single dropdown and checks how typed choices get their type, which starting
 * value is accepted and what happens when the list changes. `open` builds the page, and `settle`
 * waits until pending updates have run, which the test with a changing list needs before it reads
 * the value.
 */
import { expect, test, vi } from 'vitest';

// Hoisted above the imports, since modules may look at these globals while they load.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import { or_throw } from '@/lib';
import { Locale } from '@/lib/locale';
import { wait_for_updates } from '@/u/shared/async/autorun';
import { value } from '../../../../example/app/stored_forms';
import { open_view, source } from '../../../../test/world';
import '..';
import { registered_elements } from '../core_elements_utilities/element_registry';
import { rehydrate_dropdown_value } from './dropdowns';

/**
 * The data source reads the root's `choices` state, so a test can swap the list by setting that
 * state on the page.
 */
function open(properties: object, region = 'en_us') {
  const { Dropdown } = registered_elements;
  const choices = source('list.text', (_properties, { element }) =>
    element.root_instance().state('choices'),
  );
  const page = open_view(
    { dropdown: { type: 'Dropdown', properties } },
    {
      definitions: { 'Element:Dropdown': Dropdown },
      sources: { Choices: choices },
      lib: { locale: () => new Locale({ posix_code: region }) },
    },
  );
  return { page, dropdown: page.children[0] as ElementInstance };
}

const settle = () => new Promise<void>((resolve) => wait_for_updates(resolve));

// Zeros that pad a number are ignored, so '007' and '2.50' count as numbers, and no lines at all
// count as numbers too. '.5' is text because 0.5 isn't written that way, and one such line makes
// the whole list text.
test.each([
  ['1\n2.50\n007', 'number'],
  ['1\n\n  0.50 \n0000\n3.00', 'number'],
  ['', 'number'],
  ['1.5x', 'text'],
  ['.5', 'text'],
  ['+5', 'text'],
  ['00.5', 'text'],
  ['1\nabc', 'text'],
  ['1,5', 'text', 'de_de'],
])('the typed choices %j are of the type %s', (choices, type, region?: string) => {
  const { dropdown } = open({ choices }, region);
  expect(dropdown.element.get_state_value('value').id()).toBe(type);
});

// ' 02 ' is trimmed and parsed to 2, and the blank line is dropped. The default '3' isn't among 1
// and 2, so nothing is chosen.
test('typed choices are values of their type, and one of them may come first', () => {
  const { dropdown } = open({ choices: '1\n 02 \n\n3.50', default: '3.5' });
  const { E } = dropdown.element;
  expect(E._get_raw_choice_list?.(dropdown).all()).toEqual([1, 2, 3.5]);
  expect(dropdown.state('value')).toBe(3.5);
  expect(open({ choices: '1\n2', default: '3' }).dropdown.state('value')).toBeNull();
});

// The user's change to 'b' is needed, as an untouched input isn't reset. After 'b' goes, the
// default 'a' is still in the list and takes over.
test('a choice that leaves the list is chosen no longer', async () => {
  const { page, dropdown } = open({
    choices_style: 'dynamic',
    dynamic_type: 'text',
    data_source: value('Choices'),
    default: 'a',
  });
  const { db_instance } = or_throw();
  page.state('choices', db_instance().static_list('text', ['a', 'b']));
  dropdown.message('user_change', 'b');
  await settle();
  expect(dropdown.state('value')).toBe('b');
  page.state('choices', db_instance().static_list('text', ['a', 'c']));
  await settle();
  expect(dropdown.state('value')).toBe('a');
});

// The page is opened first because null and 'a' are restored through the library's database; empty
// text returns before that.
test('the plain form of no choice is no value', () => {
  open({});
  expect(['', null, 'a'].map(rehydrate_dropdown_value)).toEqual([null, null, 'a']);
});
