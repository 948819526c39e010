import type { AuthorValue } from '@/lang/contracts/values';
import { get_unquoted_face_and_variant } from '@/webfonts/values';

interface Rename {
  old_name: string;
  /** The old property's value as one of the new property. */
  convert: (value: AuthorValue) => AuthorValue;
}
type Step = ReadonlyMap<string, Rename>;

const unchanged = (value: AuthorValue) => value;

const named_weights = new Map([
  ['custom', '400'],
  ['regular', '400'],
  ['bold', '700'],
]);

const family_of = (face: AuthorValue) => get_unquoted_face_and_variant(face).font_family ?? null;

function weight_of(face: AuthorValue): string | null {
  const { variant } = get_unquoted_face_and_variant(face);
  return variant ? (named_weights.get(variant) ?? variant) : null;
}

/** What each element version renamed, by the version that it starts from and the new name. */
const steps: Step[] = [
  new Map([
    ['font_family', { old_name: 'font_face', convert: family_of }],
    ['font_weight', { old_name: 'font_face', convert: weight_of }],
  ]),
  new Map([
    ['padding_left', { old_name: 'padding_horizontal', convert: unchanged }],
    ['padding_right', { old_name: 'padding_horizontal', convert: unchanged }],
    ['padding_bottom', { old_name: 'padding_vertical', convert: unchanged }],
    ['padding_top', { old_name: 'padding_vertical', convert: unchanged }],
  ]),
];

const find_rename = (from: number, to: number, name: string): Rename | undefined =>
  steps
    .slice(from, Math.max(from, to))
    .find((step) => step.has(name))
    ?.get(name);

/** What version `from` called the property that version `to` calls `name`; null when the same. */
export function get_mapped_property(from: number, to: number, name: string): string | null {
  return find_rename(from, to, name)?.old_name ?? null;
}

export function map_property(
  from: number,
  to: number,
  name: string,
  value: AuthorValue,
): AuthorValue {
  return (find_rename(from, to, name)?.convert ?? unchanged)(value);
}

/** What version `to` made of the property that version `from` called `old_name`. */
export function get_unmapped_properties(from: number, to: number, old_name: string): string[] {
  for (const step of steps.slice(from, Math.max(from, to))) {
    const names = [...step].filter(([, rename]) => rename.old_name === old_name);
    if (names.length) return names.map(([name]) => name);
  }
  return [];
}
