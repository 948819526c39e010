/*
 * These tests run the editor's model against a real example server in the same process. Each one
 * opens an editor world, changes the view "you" or the tab bar through the model, and then polls
 * until the change can be seen. What the server has stored is fetched by separate loads, so those
 * checks don't merely read back the editor's own memory. The server and its app are shared by the
 * tests, and the first two end by putting back what they took away.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { editor_host } from '../../test/editor_host';
import { open_world } from '../../test/world';
import { NodeXMLHttpRequest } from '../../test/xml_http_request';

vi.hoisted(() => {
  const entries = new Map<string, string>();
  const localStorage = {
    getItem: (key: string) => entries.get(key) ?? null,
    // Like a browser's storage, this keeps strings only, and getItem gives null for an unknown
    // key.
    setItem: (key: string, value: string) => void entries.set(key, String(value)),
  };
  const addEventListener = () => {};
  const page = { kestro_bundle_name: 'edit', localStorage, addEventListener };
  Object.assign(globalThis, { window: globalThis, ...page, document: { cookie: '' } });
});

import core_actions from '@/core/core_actions';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import { load_custom } from '@/core/core_elements/load_custom';
import { addAppBar, removeAppBar } from '@/core/core_elements/shared/app_bar_utils';
import {
  addTabItem,
  getGlobalTabBar,
  removeTabItem,
} from '@/core/core_elements/shared/tab_bar_utils';
import core_events from '@/core/core_events';
import { appquery } from '@/lang/appquery';
import { EditorJSON } from '@/lang/editor_json';
import { type Loaded, load_data_from_server } from '@/lang/editor_json_load';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { make_run_app } from '@/lang/lang';
import { setElementViewType } from '@/lang/mobile_views/view_type';
import { create, new_event } from '@/lang/nodes';
import { LocationService } from '@/mobile/services/LocationService';
import { run_once } from '@/u/shared/async/autorun';
import { MakeKey } from '@/u/shared/async/k_async';
import { you } from '../../example/app/views/you.ts';
import { startServer } from '../../example/server/server';
import './editing';
import type { EditedElement } from './host';

const YOU = 'mobile_views.you';

/**
 * Awaited at the top level, so the server's url is known before a test opens an editor.
 */
const server = await startServer();
afterAll(() => server.close());

class AuthorsRequest extends NodeXMLHttpRequest {
  override open(method: string, url: string): void {
    super.open(method, url);
    // A request header can be set only after open, hence the order. The author's cookie makes each
    // request count as the author's.
    this.setRequestHeader('Cookie', server.author());
  }
}
vi.stubGlobal('XMLHttpRequest', AuthorsRequest);

function open_editor() {
  const host = editor_host({ edits: false });
  const app = { appname: () => 'example', app_version: () => 'test' };
  open_world({
    lib: {
      ...host.lib,
      ...app,
      is_edit_mode: () => true,
      location: new LocationService(`${server.url}/edit`),
      design_tab_is_ready: MakeKey(null, 'never'),
      get_session_id: () => 'a',
      app: () => create('ApplicationVersion', EditorJSON('example', 'test')),
      load_plugin: (name: string) => {
        // "Action:ShowElement" splits into the kind "Action" and the type "ShowElement", which is
        // then looked up in core_actions. An unknown kind gives undefined instead of throwing.
        const [kind = '', type = ''] = name.split(':');
        return { Element: registered_elements, Action: core_actions, Event: core_events }[kind]?.[
          type
        ];
      },
      load_custom,
      plugin_prefixes: { element: 'Element:', action: 'Action:', event: 'Event:' },
    },
  });
}

/**
 * Sorted, so that comparisons don't depend on the order of the elements. A view that isn't there
 * yet counts as empty.
 */
const types_in = (view: GenericElement | null | undefined) =>
  (view?.elements().to_array() ?? []).map((element) => element.type()).sort();

/** As the server has it. */
const load = (...path: string[]) =>
  new Promise<Loaded>((resolve, reject) => {
    load_data_from_server('example', 'test', path, (error, loaded) =>
      loaded ? resolve(loaded) : reject(error),
    );
  });

/** What a phone draws that gets the view. */
async function on_phone(): Promise<string[]> {
  const stored = await load('mobile_views', 'you');
  // The app is built from this one view alone, so the index has to say where the id "you" is
  // found.
  const shipped = { mobile_views: { you: stored.data }, _index: { id_to_path: { you: YOU } } };
  return types_in(make_run_app(shipped, 'example', 'test').page('you'));
}

test('a view changes on the phones of others as its author changes it, and back', async () => {
  open_editor();
  // A function, so that each check looks the view up anew instead of holding on to an earlier
  // object.
  const view = () => appquery.page('you') as unknown as EditedElement;
  const at_first = await run_once(20, () => types_in(view()));
  // Compared with the example's source: a view loaded only in part would make a poor measure for
  // the way back.
  expect(at_first).toHaveLength(Object.keys(you.elements).length);

  setElementViewType(view(), 'section_list', false);
  // Polled because the change reaches the server some time after the call returns; the editor's
  // own view is checked without waiting.
  await expect.poll(on_phone).toEqual(['SectionList']);
  expect(types_in(view())).toEqual(['SectionList']);

  setElementViewType(view(), 'scrollable', false);
  await expect.poll(on_phone).toEqual(at_first);
  expect(types_in(view())).toEqual(at_first);
});

test('a bar or tab that is taken away comes back, although not all of it was loaded', async () => {
  open_editor();
  const view = () => appquery.page('you') as unknown as EditedElement;
  await run_once(20, () => types_in(view()));
  removeAppBar(view());
  await expect.poll(on_phone).not.toContain('AppBar');
  addAppBar(view());
  await expect.poll(on_phone).toContain('AppBar');

  const tabs = () => run_once(20, () => types_in(getGlobalTabBar()).length);
  const at_first = await tabs();
  // Waits until the tab bar can be found, then adds or removes the tab of "you". The counts below
  // expect exactly one tab to go and to return.
  const change_bar = async (change: typeof removeTabItem) =>
    change(await run_once(20, () => getGlobalTabBar() as EditedElement), 'you');
  await change_bar(removeTabItem);
  await expect.poll(tabs).toBe(at_first - 1);
  await change_bar(addTabItem);
  await expect.poll(tabs).toBe(at_first);
});

test('what names a deleted element opens, and the list of issues follows the workflow', async () => {
  open_editor();
  // The action names the element "gone", which doesn't exist; only the condition differs between
  // the two versions written below.
  const workflow = (condition: unknown) => ({
    id: 'w',
    type: 'PageLoaded',
    properties: { condition },
    actions: { 0: { id: 's', type: 'ShowElement', properties: { element_id: 'gone' } } },
  });
  const place = appquery
    .app()
    .json.child('mobile_views')
    .child('you')
    .child('workflows')
    .child('w');
  place.set(workflow({ type: 'Nowhere' }));
  const [action] = await run_once(20, () => new_event(place)?.actions().to_array() ?? []);
  // False, not undefined: the action does give an element, but one that doesn't exist.
  expect(await run_once(20, () => action?.my_element()?.exists())).toBe(false);

  const issues = async () => JSON.parse((await load('_index', 'issues_list', 'w')).data);
  const deleted = { id: 's', message: 'Show element: the element was deleted' };
  // Two issues at first, one for the condition's unknown type and one for the action. Once the
  // condition is plain true, only the action's remains.
  await expect.poll(issues).toEqual([{ id: 'w', message: 'Could not find Nowhere' }, deleted]);
  place.set(workflow(true));
  await expect.poll(issues).toEqual([deleted]);
});
