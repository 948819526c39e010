/*
 * Checks one live expression from end to end: a started example server, a client view with an
 * input and a text, and a search whose filter reads what the input holds. Typing changes the
 * filter, and a write on the server changes the matching books; both must reach the shown text
 * without anyone asking for it again. The waits are polls because the answers arrive over the
 * network.
 */
import '@/mobile/prelude';
import { afterAll, expect, test, vi } from 'vitest';
import client_config from '@/client_config';
import { transform_element } from '@/core/core_elements/core_elements_utilities/element_transformer';
import { plain_element } from '@/core/core_elements/shared/plain_element';
import type { ElementInstance } from '@/core/element_instance';
import { current_user, instance } from '@/db/client_db';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { LocationService } from '@/mobile/services/LocationService';
import { base } from '@/runtime_versions/base';
import { autorun } from '@/u/shared/async/autorun';
import { database_cipher } from '../../../example/app/cipher.ts';
import { user_types } from '../../../example/app/data.ts';
import { value } from '../../../example/app/stored_forms.ts';
import { startServer } from '../../../example/server/server.ts';
import { open_view } from '../../../test/world';
import { NodeXMLHttpRequest } from '../../../test/xml_http_request.ts';

// Node has no XMLHttpRequest of its own, so a global one is put in place before the view sends
// anything.
vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
client_config.database_cipher = database_cipher;

const server = await startServer();
afterAll(() => server.close());

const input_type: ElementDefinition = {
  ...plain_element,
  is_input: true,
  // Only the state "value" has a type; for other names the answer is undefined.
  get_state_value: (_element, state) => (state === 'value' ? 'text' : undefined),
};
/**
 * The id here must be the one under which the view below declares its input.
 */
const what_is_typed = value('GetElement', { element_id: 'input' }, { name: 'get_data' });
const contains_it = {
  key: 'title_text',
  constraint_type: 'text contains string',
  value: what_is_typed,
};
/** Search for books:filtered (title contains Input A's value):each item's title join with ", " */
const titles = value(
  'Search',
  { type_to_find: 'custom.book' },
  { name: 'filtered', properties: { constraints: { 0: contains_it } } },
  { name: 'title_text' },
  { name: 'join', args: ', ' },
);

test('a text follows each typed letter, and each book that somebody adds', async () => {
  const view = open_view(
    { input: { type: 'Input' }, text: { type: 'Text', properties: { text: titles } } },
    {
      definitions: { 'Element:Input': transform_element('Input', input_type) },
      app: { user_types },
      lib: {
        appname: () => 'example',
        // The same version name is used for the write further down, so that the view and the new
        // book meet in one version.
        app_version: () => 'live',
        db_instance: instance,
        current_user,
        location: new LocationService(server.url),
        rv: () => base,
      },
    },
  );
  const find = (id: string) =>
    view.children.find((one) => one.element_id() === id) as ElementInstance;
  const [input, text] = [find('input'), find('text')];
  const shown: string[] = [];
  // Runs again whenever something it read changes and appends the outcome, so the last entry is
  // the text now on show.
  autorun(() => shown.push(evaluate_property(text, 'text')));
  const type = (letters: string) => input.state('value', letters);

  type('E');
  // Other titles may match "E" too, so the test asks for members of the list, not for the whole of
  // it.
  await expect.poll(() => shown.at(-1)?.split(', ')).toContain('Emma');
  // This title matches by its second word, so the filter does not look at the start of the title
  // alone.
  expect(shown.at(-1)).toContain('Jane Eyre');
  type('Em');
  await expect.poll(() => shown.at(-1)).toBe('Emma');

  const book = { type: 'custom.book', changes: { title_text: 'Embers' } };
  server.write([{ id: 'embers', ...book }], 'live');
  // Sorted before comparing, because the search names no order.
  await expect.poll(() => shown.at(-1)?.split(', ').sort()).toEqual(['Embers', 'Emma']);
  // One more letter rules out "Emma" and leaves the book that was added while the view was open.
  type('Emb');
  await expect.poll(() => shown.at(-1)).toBe('Embers');
});
