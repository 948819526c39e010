/*
 * Plays the player's side of the exchange through a bare event target and a mocked frame, so
 * neither a browser nor a video is needed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { add_finish_cb_to_vimeo } from './vimeo';

afterEach(() => vi.unstubAllGlobals());

test('the video of the latest call reports its end, once the player was asked to', () => {
  const page = new EventTarget();
  vi.stubGlobal('window', page);
  const receive = (data: unknown, origin = 'https://player.vimeo.com') =>
    page.dispatchEvent(Object.assign(new Event('message'), { data, origin }));
  const postMessage = vi.fn();
  const container = { querySelector: () => ({ contentWindow: { postMessage } }) };
  const [first, second] = [vi.fn(), vi.fn()];

  add_finish_cb_to_vimeo(container as unknown as Element, '1', first);
  add_finish_cb_to_vimeo(container as unknown as Element, '2', second);
  // None of these may throw: the first fails in the JSON parser, the second parses to null and has
  // no event to read.
  receive('no JSON');
  receive('null');
  receive('{"event":"ready"}');
  // A single post, for video 2, shows that the second call took the first listener off the page.
  expect(postMessage.mock.calls).toEqual([
    ['{"method":"addEventListener","value":"ended"}', 'https://player.vimeo.com/video/2'],
  ]);
  receive('{"event":"ended"}', 'https://elsewhere.example');
  expect(second).not.toHaveBeenCalled();
  receive('{"event":"ended"}');
  expect(second).toHaveBeenCalledOnce();
  expect(first).not.toHaveBeenCalled();
});
