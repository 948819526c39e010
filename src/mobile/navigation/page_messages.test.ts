/*
 * Sends messages to a page that answer_page_messages has prepared, and watches what reaches a
 * mocked push. The page has to be opened with view_opens first, since a page that isn't open hands
 * such steps to the focused view. The tab is mocked as open, so the page acts itself.
 */
import { expect, test, vi } from 'vitest';

// Hoisted, so that these globals are there before the imports below are evaluated.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

vi.mock('./navigationActions', () => ({ is_in_open_tab: () => true }));

import core_datasources from '@/core/core_datasources';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import { load_custom } from '@/core/core_elements/load_custom';
import { inject_dependencies, load_plugin } from '@/services/shared/plugin_loader';
import { open_view } from '../../../test/world';
import { view_opens } from './open_views';
import { answer_page_messages, type Place } from './page_messages';

inject_dependencies({ element: registered_elements, datasource: core_datasources });

test('the view that asks for an update opens over no sheet, of a reusable element either', () => {
  const page = open_view(
    {
      own: { type: 'Sheet' },
      reusable: { type: 'CustomElement', properties: { custom_id: 'sheet_definition' } },
      group: { type: 'Group' },
    },
    {
      app: {
        settings: { client_safe: { built_in_mobile_views: { update_app: 'outdated' } } },
        pages: { outdated: { id: 'outdated', name: 'outdated', type: 'Page' } },
        element_definitions: {
          sheet_definition: {
            id: 'sheet_definition',
            name: 'Sheet',
            type: 'CustomDefinition',
            properties: { element_type: 'Sheet' },
          },
        },
      },
      lib: { kestro_version: () => 30, load_custom, load_plugin: load_plugin as never },
    },
  );
  const push = vi.fn();
  view_opens(page);
  answer_page_messages(page, {
    navigation: { push, getParent: () => undefined },
  } as unknown as Place);
  // All three children are shown first, so that the sheets have something to lose.
  for (const child of page.children) child.do_show();
  page.message('show_update_app_view', true);
  expect(
    page.children.filter((child) => child.is_visible(true)).map((c) => c.element_id()),
  ).toEqual(['group']);
  expect(push).toHaveBeenCalledOnce();
});

test('a view that was deleted is not opened, and who asked for it hears so', () => {
  const page = open_view({});
  const push = vi.fn();
  const told = vi.fn();
  view_opens(page);
  answer_page_messages(page, { navigation: { push } } as unknown as Place);
  // With a cb the failure goes there and not to the log, and the step ends before the push.
  page.message('push_page', 'deleted', { cb: told });
  expect(push).not.toHaveBeenCalled();
  expect(told).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ message: expect.stringContaining('deleted') }),
  );
  // This calls told a second time, without a failure, so the check for exactly one call has to
  // stand above.
  page.message('push_page', 'view', { cb: told });
  expect(push).toHaveBeenCalledOnce();
});
