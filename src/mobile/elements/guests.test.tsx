// @vitest-environment happy-dom
import '@/mobile/prelude';
import { act, createElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { draw, settle } from '../../../test/draw';
import { open_view } from '../../../test/world';

vi.mock('@/platform/web_page', () => ({ WebPage: vi.fn(() => null) }));

import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { register_logger } from '@/logger';
import { WebPage } from '@/platform/web_page';
import { PluginElement } from './PluginElement';
import { WebViewImpl } from './WebViewImpl';

const log = vi.fn();
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
});

const BASE = 'https://books.example/';
const lib = { location: { get_server_base: () => BASE } } as AuthorValue;

test('an element of a plugin whose code fails stays empty alone, until its properties change', async () => {
  const view = open_view(
    { chart: { type: 'charts-Pie' } },
    {
      lib,
      definitions: {
        'Element:charts-Pie': {
          field_names: {},
          is_mobile_plugin: true,
          get_context_object: () => ({}),
          get_instance_object: () => ({}),
          get_properties_object: (instance: ElementInstance) => ({ data: instance.state('data') }),
        },
      },
    },
  );
  const [chart] = view.children as [ElementInstance & { rn_component?: AuthorValue }];
  chart.rn_component = () => (props: { data: string[] }) =>
    createElement('p', {}, props.data.join('+'));
  const console_error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const drawn = await draw(
    <>
      <p>before</p>
      <PluginElement instance={chart} />
    </>,
  );
  expect(drawn.text()).toBe('before');
  expect(log.mock.calls.map(([, message]) => message)).toEqual(['Error drawing a plugin element']);
  chart.state('data', ['1', '2']);
  await settle();
  expect(drawn.text()).toBe('before1+2');
  console_error.mockRestore();
});

test("only the app's own pages are shown with its credentials", async () => {
  const view = open_view({}, { lib });
  const credential = { username: 'shop', password: 'open sesame' };
  globalThis.kestro_webview_credentials = credential;
  await draw(<WebViewImpl instance={view} href={`${BASE}index`} zoomDisabled={false} />);
  const shown = () => vi.mocked(WebPage).mock.lastCall?.[0];
  expect(shown()).toMatchObject({ address: `${BASE}index`, credential });

  const go = (address: string) => act(async () => shown()?.may_open?.(address));
  expect(shown()?.may_open?.(`${BASE}cart`)).toBe(true);
  await go('https://elsewhere.example/');
  expect(shown()).toMatchObject({ address: 'https://elsewhere.example/', credential: undefined });
  await go(`${BASE}cart`);
  expect(shown()).toMatchObject({ address: `${BASE}cart`, credential });
  globalThis.kestro_webview_credentials = undefined;
});
