import { expect, test, vi } from 'vitest';
import { open_world } from '../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { Root } from '@/lang/elements/Root';
import { offerNativeComponent } from '../nativeComponentRegistry';
import { read_ahead } from './read_ahead';

test('what draws the next views is loaded while nobody waits, whatever is wrong with them', () => {
  vi.useFakeTimers();
  const loaded = vi.fn();
  for (const type of ['Page', 'Group', 'Broken', 'Text']) {
    offerNativeComponent(type, () => {
      loaded(type);
      if (type === 'Broken') throw new Error('It can not be read');
      return () => null;
    });
  }
  const view = (id: string, more: object) => ({ id, name: id, type: 'Page', ...more });
  const leads_to = (...views: string[]) => ({
    go: {
      ...{ id: 'go', type: 'ButtonClicked', properties: {} },
      actions: Object.fromEntries(
        views.map((element_id, at) => [
          at,
          { id: `go${at}`, type: 'MobileNavigate', properties: { element_id } },
        ]),
      ),
    },
  });
  const elements = {
    outer: {
      ...{ id: 'outer', type: 'Group' },
      elements: { broken: { id: 'broken', type: 'Broken' }, last: { id: 'last', type: 'Text' } },
    },
  };
  const fields = { field_names: {}, can_have_children: true };
  const app = open_world({
    app: {
      mobile_views: {
        first: view('first', { workflows: leads_to('deleted', 'next') }),
        next: view('next', { elements }),
      },
    },
    definitions: { 'Element:Page': fields, 'Element:Group': fields, 'Element:Text': fields },
  });
  read_ahead(app.page('first') as Root);
  expect(loaded).not.toHaveBeenCalled();
  vi.runAllTimers();
  expect(loaded.mock.calls.flat()).toEqual(['Page', 'Group', 'Broken', 'Text']);
});
