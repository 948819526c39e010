// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { draw } from '../../../test/draw';
import { SvgIcon } from './icons';

vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));

/**
 * Mock factories are moved above the imports, so what they use has to be hoisted too.
 */
const download = vi.hoisted(() => vi.fn());
vi.mock('../ota/assets', () => ({ downloadAsset: download }));
const report = vi.hoisted(() => vi.fn());
vi.mock('@/logger', () => ({ error: report, log: report }));

const icon = (name: string, set = 'phosphor') => <SvgIcon icon={{ set, icon: name }} style={{}} />;
/**
 * `M1` marks the star in the drawn page. The path in `broken` is never closed, so that symbol
 * can't be parsed.
 */
const sprite = `<svg>
  <symbol id="star" viewBox="0 0 256 256"><path d="M1"/></symbol>
  <symbol id="broken"><path></symbol>
</svg>`;

// The first two icons share one download, so its failure is reported once. The third icon starts
// another, and its success reaches the two that still listen, though they aren't drawn again by
// the test.
test('a set that could not be had is asked for again by the next icon, for all that wait', async () => {
  download.mockRejectedValueOnce(new Error('In a tunnel'));
  const tab_bar = await draw(
    <>
      {icon('star')}
      {icon('star')}
    </>,
  );
  expect(report).toHaveBeenCalledOnce();
  expect(tab_bar.html()).not.toContain('M1');

  download.mockResolvedValueOnce(sprite);
  await draw(icon('star'));
  expect(tab_bar.html().match(/M1/g)).toHaveLength(2);
  // Three icons, but two calls: one that failed and one that succeeded.
  expect(download.mock.calls).toEqual(
    Array(2).fill(['/static/icon_libraries/phosphor-2.1.0-regular.svg']),
  );
});

// Counts on the test before: the loaded set stays in the module, so nothing is downloaded here.
// The last step shows that an empty place still takes a drawing.
test('an icon that is missing or broken leaves its place empty, also for a while', async () => {
  const { html, redraw } = await draw(icon('nothing'));
  expect(html()).not.toContain('path');
  await redraw(icon('broken'));
  expect(html()).not.toContain('path');
  await redraw(icon('star'));
  expect(html()).toContain('viewBox="0 0 256 256"');
});

// Another set has another path, so the same sprite is downloaded again for it; only the attributes
// around the drawing differ.
test('one set is drawn in outline, all others are filled', async () => {
  const { html, redraw } = await draw(icon('star'));
  expect(html()).toContain('fill="currentColor"');
  download.mockResolvedValueOnce(sprite);
  await redraw(icon('star', 'feather'));
  expect(html()).toContain('stroke-width="2"');
  expect(html()).toContain('fill="none"');
});
