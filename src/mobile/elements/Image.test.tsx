// @vitest-environment happy-dom
import type { ImageProps } from 'expo-image';
import { act, useRef } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { draw } from '../../../test/draw';
import { open_view } from '../../../test/world';

/**
 * Props of each draw of the mocked picture, the latest last.
 */
const drawn: ImageProps[] = [];
// Hoisted above the imports, so that modules which look at this flag while they load already find
// it set.
vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));
const requests = vi.hoisted(() => new Set<unknown>());
// The factory is moved above the imports, but `drawn` is touched only when a picture is drawn, by
// which time it exists. useRef keeps its first object for as long as a component stays mounted, so
// `requests` grows when a picture is made anew and not when it is merely drawn again.
vi.mock('expo-image', () => ({
  Image(props: ImageProps) {
    drawn.push(props);
    // A picture view loads its picture when it is made.
    requests.add(useRef({}).current);
    return null;
  },
}));
const report_crash = vi.hoisted(() => vi.fn());
vi.mock('../crash_reports', () => ({ report_crash }));
const load_in_session = vi.hoisted(() => vi.fn());
vi.mock('@/platform/session_pictures', () => ({ load_in_session }));

import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { ImageElement } from './Image';
import { ShapeElement } from './Shape';

/** Without a connection: what is to happen once there is one. */
let waiting: (() => void)[] | undefined;

// These records are shared by all tests of the module. The answer of load_in_session isn't reset,
// so a test that depends on it sets its own.
beforeEach(() => {
  waiting = undefined;
  drawn.length = 0;
  requests.clear();
  report_crash.mockClear();
});

/**
 * Opens a view with a single element, draws it and returns functions instead of values, so that a
 * test can look again after each act.
 */
async function show(type: string, properties: AuthorValue) {
  const view = open_view(
    { it: { type, properties } },
    {
      definitions: { [`Element:${type}`]: { field_names: {}, can_fix_aspect_ratio: true } },
      lib: {
        appname: () => 'shelf',
        location: {
          protocol: () => 'https:',
          get_server_base: () => 'https://shelf.example/test/',
          // Looks at `waiting` when asked, so a test can draw its picture online and lose the
          // connection afterwards.
          is_online: () => !waiting,
          once_online: (callback: () => void) => waiting?.push(callback),
        },
        workflow: {},
      },
    },
  );
  const Component = type === 'Image' ? ImageElement : ShapeElement;
  const { place } = await draw(<Component instance={view.children[0] as ElementInstance} />);
  // Reads the page at each call and drops elements without a ratio, so an empty list means that no
  // ratio is applied.
  const ratios = () =>
    [...place.querySelectorAll<HTMLElement>('*')]
      .map((one) => one.style.aspectRatio)
      .filter(Boolean);
  return {
    ratios,
    // Has to be called again after a change: props taken earlier still hold the old source and the
    // old handlers.
    picture: () => drawn.at(-1) as ImageProps,
    requests: () => requests.size,
  };
}

/**
 * Holds just the part of a load event that the ratio is worked out from; the cast stands for the
 * rest.
 */
const size = (width: number, height: number) => ({ source: { width, height } }) as never;

// After the name come the properties, the ratios before the picture has loaded and those after. A
// picture of 400 by 200 gives 2 / 1, and so does a fixed 16 by 8. With a fixed height of 0 there
// is no ratio, and the loaded picture's doesn't step in.
test.each([
  ['is that of the picture, once it is known', {}, [], ['2 / 1']],
  [
    'is the one that the author fixed',
    { use_aspect_ratio: true, aspect_ratio_width: 16, aspect_ratio_height: 8 },
    ['2 / 1'],
    ['2 / 1'],
  ],
  [
    'is none where the author fixed a height of 0',
    { use_aspect_ratio: true, aspect_ratio_width: 16, aspect_ratio_height: 0 },
    [],
    [],
  ],
])('the ratio of a picture %s', async (_, properties, at_first, loaded) => {
  const { ratios, picture } = await show('Image', {
    src: 'https://a.example/b.png',
    ...properties,
  });
  expect(ratios()).toEqual(at_first);
  await act(async () => picture().onLoad?.(size(400, 200)));
  expect(ratios()).toEqual(loaded);
});

test('a shape has the ratio that the author fixed', async () => {
  const fixed = { use_aspect_ratio: true, aspect_ratio_width: 3, aspect_ratio_height: 1 };
  expect((await show('Shape', fixed)).ratios()).toEqual(['3 / 1']);
});

test('a drawing that can not be decoded is tried once more, without its escapes', async () => {
  const src = 'data:image/svg+xml;utf8,%3Csvg width="50%"/%3E';
  const { picture } = await show('Image', { src });
  expect([picture().source, picture().contentFit]).toEqual([src, 'contain']);
  // This exact message, together with an SVG data address, is what sets off the second try.
  await act(async () => picture().onError?.({ error: 'Downloaded image decode failed' }));
  // %3C and %3E have become angle brackets, while the percent sign of 50% stays, as no two hex
  // digits follow it.
  expect(picture().source).toBe('data:image/svg+xml;utf8,<svg width="50%"/>');
});

// The first address lies on the app's own server, so the picture loaded in the session replaces it
// and nothing is reported. The second only begins with the same letters: its host is another one,
// so the source stays and one report is made.
test.each([
  ['https://shelf.example/files/mine.png', 'data:image/png;base64,AA==', 0],
  ['https://shelf.example.org/mine.png', 'https://shelf.example.org/mine.png', 1],
])('of a picture at %s that is refused, %s is shown', async (src, shown, reports) => {
  load_in_session.mockResolvedValue('data:image/png;base64,AA==');
  const { picture } = await show('Image', { src });
  await act(async () => picture().onError?.({ error: 'Forbidden' }));
  expect([picture().source, report_crash.mock.calls.length]).toEqual([shown, reports]);
});

test('a picture that fails without a connection is asked for again when there is one', async () => {
  const { picture, requests } = await show('Image', { src: 'https://a.example/b.png' });
  // Set after the drawing, so the picture was first asked for with a connection.
  waiting = [];
  await act(async () => picture().onError?.({ error: 'No network' }));
  // Still the one request: the failure alone doesn't make the picture anew, only the callback that
  // waits for the connection does.
  expect(requests()).toBe(1);
  await act(async () => waiting?.forEach((callback) => void callback()));
  expect(requests()).toBe(2);
});

// Each row has an address and the part of it that may appear in a report.
test.each([
  ['https://a.example/b.png?key=secret', 'https://a.example/b.png'],
  ['data:image/png;base64,secret', 'data:image/png;base64'],
])('reports of a failure tell of %s no more than %s', async (src, told) => {
  const { picture } = await show('Image', { src });
  await act(async () => picture().onError?.({ error: `Could not load ${src}` }));
  const [[error, extra]] = report_crash.mock.calls as [[Error, object]];
  // The address is in the error's text as well as in the extra data, so both have to be cut.
  expect([error.message, extra]).toEqual([
    `Could not load ${told}`,
    { message: 'Native image component error', src: told },
  ]);
});
