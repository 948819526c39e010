/** Small pages of the older layout, for browser tests: boxes of colour, where somebody drew them. */
import type { Page } from '@playwright/test';
import type { Elements, Stored } from '../example/app/stored_forms.ts';
import { element, web_page } from './views.ts';

const colours = ['#6A2C55', '#1F5C57', '#E5432E', '#8F7085'];

export type Place = [left: number, top: number, width: number, height: number];

const at = ([left, top, width, height]: Place) => ({ left, top, width, height });

/** Shrinks down to half of its width. */
export const drawn = (
  type: string,
  place: Place,
  properties: Stored = {},
  parts: Stored = {},
): Elements[string] => ({
  type,
  properties: { ...at(place), min_width: 50, ...properties },
  ...parts,
});

export const boxes = (places: Record<string, Place>, properties: Stored = {}): Elements =>
  Object.fromEntries(
    Object.entries(places).map(([id, place], index) => {
      const bgcolor = colours[index % colours.length];
      return [id, drawn('Group', place, { bgcolor, ...properties })];
    }),
  );

/** As a page or a reusable element holds them. */
export const listed = (elements: Elements): ReturnType<typeof element>[] =>
  Object.entries(elements).map(([id, { type, properties, elements: inside, ...parts }]) =>
    element(type, id, properties as Stored, { ...parts, elements: listed(inside ?? {}) }),
  );

export const older_page = (
  properties: Stored,
  elements: Elements,
  responsive_data: Stored,
  parts: Stored = {},
) =>
  web_page(
    'index',
    { responsive_version: 0, new_responsive: true, ...properties },
    { responsive_data, elements: listed(elements), ...parts },
  );

interface ElementNode extends Element {
  kestro_data?: { kestro_instance: { element_id(): string } };
}

/** Where elements stand in the window, and their sizes. Nothing for one that isn't there. */
export const places = (page: Page, ...ids: string[]): Promise<(Place | null)[]> =>
  page.evaluate((ids) => {
    const nodes: ElementNode[] = [...document.querySelectorAll('.kestro-element')];
    return ids.map((id) => {
      const node = nodes.find((one) => one.kestro_data?.kestro_instance.element_id() === id);
      const { x, y, width, height } = node?.getBoundingClientRect() ?? new DOMRect();
      return height ? ([x, y, width, height].map(Math.round) as Place) : null;
    });
  }, ids);
