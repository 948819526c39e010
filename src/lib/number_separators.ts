export interface Separators {
  decimal_separator: string | null;
  /** The empty text where a region does not group. */
  group_separator: string | null;
}

/** What the text alone tells about "," and ".": a separator that is repeated groups. */
export function interpret_separators(text: string): Separators {
  const end = Math.max(text.lastIndexOf(','), text.lastIndexOf('.'));
  const last = text[end] ?? null;
  const first = /[.,]/.exec(text.slice(0, Math.max(end, 0)))?.[0] ?? null;
  return { decimal_separator: first === last ? null : last, group_separator: first };
}

/**
 * Whether the separator stands before every three characters from the end, and only there. A lone
 * zero leads no group: 0.125 is a fraction wherever it is typed.
 */
export function is_group_valid(text: string, separator: string | null): boolean {
  if (!separator) return false;
  const [first = '', ...groups] = text.split(separator);
  if (!/^.{1,3}$/.test(first) || first === '0' || groups.length === 0) return false;
  return groups.every((group) => group.length === 3);
}

/** Where the text leaves it open, the region's own pair decides. */
export function infer_separators_from_number(text: string, region: Separators): Separators {
  const seen = interpret_separators(text);
  if (seen.decimal_separator && seen.group_separator) return seen;
  if (!seen.decimal_separator && !seen.group_separator) return region;
  if (is_group_valid(text, seen.group_separator)) return { ...seen, decimal_separator: null };
  if (
    seen.decimal_separator === region.group_separator &&
    is_group_valid(text, region.group_separator)
  ) {
    return region;
  }
  return { ...seen, group_separator: null };
}
