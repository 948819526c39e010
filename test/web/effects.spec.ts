/*
 * Watches an element fade in and out, frame by frame, and checks that its opacity moves one way
 * only and ends where it should. `watch` collects the values inside the page while the test clicks
 * the groups that start the animations. Both element types go through the same two rounds, the
 * second on an element that has already been animated.
 */
import type { Locator } from '@playwright/test';
import { on_tap } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, web_page } from '../views.ts';

/** How opaque an element is in each frame, until it has stayed so for a while. */
const watch = (target: Locator) =>
  target.evaluate(
    (node) =>
      new Promise<number[]>((resolve) => {
        const seen: number[] = [];
        const look = () => {
          const { visibility, opacity, filter } = getComputedStyle(node);
          // Computed opacity alone does not tell: an element can be hidden by its visibility or by
          // a filter and still report 0.5, so both count as 0 here.
          const is_seen = visibility === 'visible' && filter !== 'opacity(0)';
          seen.push(is_seen ? Number(opacity) : 0);
          // Without a change first, twenty quiet frames before the click would already end the
          // watch.
          const changes = new Set(seen).size > 1;
          if (changes && new Set(seen.slice(-20)).size === 1) resolve(seen);
          else requestAnimationFrame(look);
        };
        look();
      }),
  );

/**
 * Sorts a copy, so the values can be compared with themselves in order.
 */
const sorted = (values: number[]) => values.toSorted((one, other) => one - other);

for (const type of ['Text', 'Shape'])
  test(`a ${type} comes and goes with effects, no more opaque than it is`, async ({
    page,
    server,
  }) => {
    const animate = (id: string, animation: string) =>
      on_tap(id, [
        'AnimateElement',
        { element_id: 'target', animation, customize_duration: true, duration: 200 },
      ]);
    // The later numbers come from here: opacity 50 is 0.5 in CSS, and a turn by 10 degrees gives a
    // matrix that begins with its cosine, 0.98.
    const turned = { rotation_angle: 10, opacity: 50, is_visible: false };
    const elements = [
      group('show', 40, { order: 0 }),
      group('hide', 40, { order: 1 }),
      element(type, 'target', { order: 2, text: 'Here', min_height_css: '90px', ...turned }),
    ];
    const workflows = [
      animate('show', 'transition.slideUpIn'),
      animate('hide', 'transition.fadeOut'),
    ];
    await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
    const target = page.locator(`.kestro-element.${type}`);
    const style = () => target.evaluate((node) => node.getAttribute('style'));

    for (const _ of ['for the first time', 'again']) {
      // Started before the click and awaited after it, so that the first frames are not missed.
      const coming = watch(target);
      await page.locator('.show').click();
      const seen = await coming;
      // Equal to its sorted self means that it never gets fainter on the way, as it would after a
      // flash.
      expect(seen).toEqual(sorted(seen));
      expect(seen.at(-1)).toBe(0.5);
      // More than four different values show a gradual change and not a jump.
      expect(new Set(seen).size).toBeGreaterThan(4);
      await expect(target).toHaveCSS('transform', /matrix\(0.98/);
      const shown = await style();

      const going = watch(target);
      await page.locator('.hide').click();
      const left = await going;
      expect(left).toEqual(sorted(left).reverse());
      expect(left.at(-1)).toBe(0);
      await expect(target).toBeHidden();

      // Who changes his mind finds it as it was.
      await page.locator('.show').click();
      // Nothing waits between these clicks, so an effect can be cut off halfway; the style must
      // end up as it was remembered.
      await page.locator('.hide').click();
      await page.locator('.show').click();
      await expect.poll(style).toBe(shown);
      await page.locator('.hide').click();
      await expect(target).toBeHidden();
    }
  });
