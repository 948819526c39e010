import { AT_ROOT, ROOT_CLASS } from '@/constants/stylesheet';
import type { Css } from '@/core/child_css';

/** A value of a style, or several of which browsers take the first that they know. */
export type StyleValue = string | number | null | undefined | readonly (string | number)[];
export type StyleRecord = Record<string, StyleValue>;

/** Class names stay distinct where letter case is ignored: "1aB" gives "a1aaB". */
export const toClass = (key: string): string => key.replace(/^\d|[A-Z]/g, (found) => `a${found}`);

export const toCamelCase = (name: string): string =>
  name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase());

export const toDashes = (name: string): string =>
  name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

const TAKES_PLAIN_NUMBERS = /acit|ex(?:s|g|n|p|$)|rph|grid|ows|mnc|ntw|ine[ch]|zoo|^ord|itera/i;

/** Numbers are pixels, except where CSS takes them as they are. */
export const fixValue = <T>(name: string, value: T): T | string =>
  typeof value === 'number' && !TAKES_PLAIN_NUMBERS.test(toCamelCase(name)) ? `${value}px` : value;

/** The first value that the browser knows; the last one where none is known. */
export function apply_css_fallbacks<T>(name: string, values: readonly T[]): T | undefined {
  const { CSS: browser } = globalThis;
  const known = values.find((value) => browser?.supports?.(name, String(value)));
  return known ?? values.at(-1);
}

const is_empty = (value: unknown) => value == null || value === '';

function declarations([name, value]: [string, StyleValue]): string[] {
  // The last declaration that a browser understands wins, so the preferred value comes last.
  const values = Array.isArray(value) ? [...value].reverse() : [value];
  return values
    .filter((one) => !is_empty(one))
    .map((one) => `  ${name}: ${fixValue(name, one)};\n`);
}

const rule = (selector: string, style: StyleRecord): string =>
  `${selector} {\n${Object.entries(style).flatMap(declarations).join('')}}\n`;

/** The rules of one element: for its own node, then for what stands below it, by selector. */
export function toClassDef(
  key: string,
  style: StyleRecord,
  children: Record<string, StyleRecord> = {},
): string {
  const name = toClass(key);
  const below = Object.entries(children).map(([selector, record]) =>
    selector.startsWith(AT_ROOT)
      ? rule(`.${ROOT_CLASS}${selector.slice(AT_ROOT.length)}`, record)
      : rule(`.${ROOT_CLASS} .${name}${selector}`, record),
  );
  return rule(`.${ROOT_CLASS} .kestro-element.${name}`, style) + below.join('');
}

export const with_dashes = (style: Css): StyleRecord =>
  Object.fromEntries(Object.entries(style).map(([name, value]) => [toDashes(name), value]));
