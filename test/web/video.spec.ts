/*
 * Checks the frame addresses that video elements make from what an author typed, and the shape in
 * which the first frame is drawn.
 */
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_page } from '../views.ts';

test('a video is played by its own site, whose address takes no more than its id', async ({
  page,
  server,
}) => {
  // Answers for both sites, so the frames load without the network.
  await page.route(/youtube|vimeo/, (route) => route.fulfill({ body: 'a film' }));
  const film = (id: string, order: number, properties: object) =>
    element('Video', id, {
      order,
      use_aspect_ratio: true,
      aspect_ratio_width: 4,
      aspect_ratio_height: 3,
      ...properties,
    });
  const elements = [
    film('watched', 0, { video_id: 'https://www.youtube.com/watch?v=abc&t=10', loop: true }),
    film('vimeo', 1, {
      video_source: 'vimeo',
      video_id: 'https://vimeo.com/76979871',
      control_color_vimeo: 'rgba(255, 0, 0, 1)',
    }),
    film('odd', 2, { video_id: 'x" onload="alert(1)&autoplay=1' }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const frames = page.locator('iframe');
  await expect(frames).toHaveCount(3);
  const addresses = await frames.evaluateAll((all) => all.map((one) => one.getAttribute('src')));
  // From the first address only `abc` is left, without `t=10`; a loop also names the video as its
  // own playlist, which the player needs to repeat a single one. The colour 255, 0, 0 becomes
  // `ff0000`. In the odd id the quote, the blank and the equals sign are escaped, and what follows
  // `&` is dropped.
  expect(addresses).toEqual([
    '//www.youtube.com/embed/abc?rel=0&enablejsapi=1&loop=1&playlist=abc',
    '//player.vimeo.com/video/76979871?title=0&byline=0&portrait=0&color=ff0000',
    '//www.youtube.com/embed/x%22%20onload%3D%22alert(1)?rel=0&enablejsapi=1',
  ]);
  // A frame that is not drawn gives 0 / 0, which is not a number and fails the comparison.
  const { width = 0, height = 0 } = (await frames.first().boundingBox()) ?? {};
  expect(width / height).toBeCloseTo(4 / 3, 1);
});
