/*
 * Which stored values meet a search constraint: on the phone and on the app's server, so that a list
 * looks the same whoever worked it out. The server runs this file in plain Node: it may import
 * nothing but its neighbour.
 *
 * Both sides of a test are stored values: ids, numbers, texts, lists and records; a date is its
 * milliseconds. A constraint without an operand sets no condition, or lets nothing through.
 */

/** Whether what is stored in a thing meets the constraint. */
export type StoredTest = (stored: unknown) => boolean;
/** Reads the constraint's operand, once for all things: it may be a long text, or name thousands of them. */
export type ConstraintTest = (operand: unknown) => StoredTest;

/** A sort value as a number where it is one. A text stays one: "9", "10" and "1a" need one order. */
export function numberify(value: unknown): unknown {
  if (!(value instanceof Date)) return value;
  const time = value.getTime();
  return Number.isNaN(time) ? value : time;
}

const is_missing = (value: unknown): boolean =>
  value == null || value === '' || (Array.isArray(value) && !value.length);

const as_list = (value: unknown): unknown[] =>
  (Array.isArray(value) ? value : [value]).filter((item) => !is_missing(item));

/** A thing is named by its id or by a reference to it; other marked texts hold a value, behind "<". */
const thing_id = (text: string) => text.replace(/^\d+__LOOKUP__(?!<)/, '');

/** Two values are the same when their keys are. No key of a text is the JSON of a record or a list. */
function key_of(value: unknown): unknown {
  if (typeof value === 'string') return `"${thing_id(value)}`;
  if (typeof value !== 'object') return value;
  return JSON.stringify(is_place(value) ? { lat: value.lat, lng: value.lng } : value);
}

function same(operand: unknown): StoredTest {
  if (typeof operand === 'string') {
    const id = thing_id(operand);
    return (stored) => typeof stored === 'string' && stored.endsWith(id) && thing_id(stored) === id;
  }
  const key = key_of(operand);
  return (stored) => typeof stored === typeof operand && key_of(stored) === key;
}

const not =
  (test: ConstraintTest): ConstraintTest =>
  (operand) => {
    const passes = test(operand);
    return (stored) => !passes(stored);
  };

const nothing: StoredTest = () => false;
const everything: StoredTest = () => true;
/** Without an operand everything passes. */
const if_given =
  (test: ConstraintTest): ConstraintTest =>
  (operand) =>
    is_missing(operand) ? everything : test(operand);

const equals: ConstraintTest = (operand) => (is_missing(operand) ? is_missing : same(operand));
const is_empty: ConstraintTest = () => is_missing;
const is_value =
  (value: unknown): ConstraintTest =>
  () =>
  (stored) =>
    stored === value;
const contains: ConstraintTest = (operand) => {
  if (is_missing(operand)) return nothing;
  const is_sought = same(operand);
  return (stored) => Array.isArray(stored) && stored.some(is_sought);
};
const is_in: ConstraintTest = (operand) => {
  const keys = new Set(as_list(operand).map(key_of));
  return (stored) => keys.has(key_of(stored));
};

/** Texts are ordered by their characters, as ids are. What has no common order passes no test. */
const ordered = (test: (stored: number | string, operand: number | string) => boolean) =>
  if_given((operand) => {
    const limit = numberify(operand);
    return (stored) => {
      const value = numberify(stored);
      if (typeof value !== typeof limit) return false;
      return (
        (typeof value === 'number' || typeof value === 'string') &&
        test(value, limit as typeof value)
      );
    };
  });

/** As the operator " contains " of texts: capitals count. */
const has_text: ConstraintTest = (operand) => {
  const sought = String(operand);
  return (stored) => typeof stored === 'string' && stored.includes(sought);
};

/** Phone engines know no classes of letters, so the marks between words are listed. */
const between_words = /[\s!-/:-@[-`{-\u00bf\u2000-\u206f\u3000-\u303f]+/;
const words = (text: unknown) => String(text).toLowerCase().split(between_words).filter(Boolean);

/** Thai, Burmese, Khmer, Japanese and Chinese are written without spaces: a word is any part of a text. */
const unspaced = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff]/;
const is_inside = (word: string, found: Set<string>) =>
  unspaced.test(word) && [...found].some((one) => one.includes(word));
const are_all_in = (sought: Set<string>, found: Set<string>): boolean => {
  for (const word of sought) if (!found.has(word) && !is_inside(word, found)) return false;
  return true;
};

/** Every word of the operand, in any order. */
const has_words: ConstraintTest = (operand) => {
  const sought = new Set(words(operand));
  return (stored) =>
    !is_missing(stored) && sought.size > 0 && are_all_in(sought, new Set(words(stored)));
};
/** While somebody types: the last word may be unfinished. */
const has_words_so_far: ConstraintTest = (operand) => {
  const given = words(operand);
  const last = given.pop();
  const sought = new Set(given);
  return (stored) => {
    if (is_missing(stored) || last === undefined) return false;
    const found = new Set(words(stored));
    return (
      are_all_in(sought, found) &&
      ([...found].some((one) => one.startsWith(last)) || is_inside(last, found))
    );
  };
};
/**
 * The stored value is the JSON text of a whole thing. Nobody looks for the names of its fields, nor
 * for references to other things.
 */
const any_field_has_words: ConstraintTest = (operand) => {
  const passes = has_words(operand);
  return (stored) => {
    const found: unknown[] = [];
    JSON.parse(String(stored ?? null), (_field, value) => {
      if (typeof value === 'number' || (typeof value === 'string' && thing_id(value) === value)) {
        found.push(value);
      }
      return value;
    });
    return passes(found.join(' '));
  };
};

interface Place {
  lat: number;
  lng: number;
}
const is_place = (value: unknown): value is Place =>
  typeof (value as Place | null)?.lat === 'number' && typeof (value as Place).lng === 'number';

const METERS: ReadonlyMap<unknown, number> = new Map([
  ['miles', 1609.344],
  ['kms', 1000],
  ['km', 1000],
]);
const EARTH_RADIUS = 6371008.8;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** In metres, along the ground. */
export function distance(a: Place, b: Place): number {
  const half_chord =
    Math.sin(radians(b.lat - a.lat) / 2) ** 2 +
    Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * Math.sin(radians(b.lng - a.lng) / 2) ** 2;
  return 2 * EARTH_RADIUS * Math.asin(Math.min(1, Math.sqrt(half_chord)));
}

interface Surroundings {
  origin_address?: unknown;
  range?: number | null;
  unit?: string | null;
}
const is_near: ConstraintTest = (operand) => {
  const { origin_address, range, unit } = (operand ?? {}) as Surroundings;
  if (!is_place(origin_address)) return everything;
  const meters = (range ?? 1) * (METERS.get(unit ?? 'miles') ?? (METERS.get('miles') as number));
  return (stored) => is_place(stored) && distance(origin_address, stored) <= meters;
};

type Range = [low: number, high: number];

/** A single value is a range of its own. */
function range_of(value: unknown): Range | undefined {
  const ends = (Array.isArray(value) ? value.slice(0, 2) : [value, value]).map(numberify);
  if (ends.length < 2 || !ends.every((end) => typeof end === 'number')) return undefined;
  const [one, other] = ends as Range;
  return [Math.min(one, other), Math.max(one, other)];
}
const ranges =
  (test: (stored: Range, operand: Range) => boolean): ConstraintTest =>
  (operand) => {
    const given = range_of(operand);
    if (!given) return nothing;
    return (stored) => {
      const range = range_of(stored);
      return !!range && test(range, given);
    };
  };
const is_around = (outer: Range, inner: Range) => outer[0] <= inner[0] && inner[1] <= outer[1];
const range_contains = ranges(is_around);
const range_greater_than = ranges((range, given) => range[0] > given[1]);
const range_less_than = ranges((range, given) => range[1] < given[0]);

/** For one of a user's e-mail addresses. Capitals don't count. */
const of_email =
  (test: (email: string, sought: string) => boolean): ConstraintTest =>
  (operand) => {
    if (typeof operand !== 'string' || !operand) return nothing;
    const sought = operand.toLowerCase();
    return (stored) => typeof stored === 'string' && test(stored.toLowerCase(), sought);
  };

/** By constraint type. A user passes an e-mail test with any of his addresses. */
export const EMAIL_CONSTRAINTS: ReadonlyMap<string, ConstraintTest> = new Map([
  ['email_equals', of_email((email, sought) => email === sought)],
  ['email_contains_string', of_email((email, sought) => email.includes(sought))],
  ['email_prefix_search', of_email((email, sought) => email.startsWith(sought))],
]);

/** By constraint type; "and" and "or" join others and have no test of their own. */
export const all_search_constraints: ReadonlyMap<string, ConstraintTest> = new Map([
  ['equals', equals],
  ['not equal', not(equals)],
  ['is_empty', is_empty],
  ['empty', is_empty],
  ['is_not_empty', not(is_empty)],
  ['not empty', not(is_empty)],
  ['is_true', is_value(true)],
  ['is_false', is_value(false)],
  ['not true', not(is_value(true))],
  ['in', is_in],
  ['not in', not(is_in)],
  ['contains', contains],
  ['not contains', not(contains)],
  ['greater than', ordered((stored, operand) => stored > operand)],
  ['gte', ordered((stored, operand) => stored >= operand)],
  ['less than', ordered((stored, operand) => stored < operand)],
  ['lte', ordered((stored, operand) => stored <= operand)],
  ['text contains string', if_given(has_text)],
  ['not text contains string', if_given(not(has_text))],
  ['text contains', if_given(has_words)],
  ['not text contains', if_given(not(has_words))],
  ['contains_all_fields', if_given(any_field_has_words)],
  ['prefix_search', if_given(has_words_so_far)],
  ['match_phrase_prefix', if_given(has_words_so_far)],
  ['geographic_search', is_near],
  ['range_contains', range_contains],
  ['range_contains_point', range_contains],
  ['range_contained_by', ranges((range, given) => is_around(given, range))],
  ['range_overlaps', ranges((range, given) => range[0] <= given[1] && given[0] <= range[1])],
  ['range_greater_than', range_greater_than],
  ['range_greater_than_point', range_greater_than],
  ['range_less_than', range_less_than],
  ['range_less_than_point', range_less_than],
  ['return_empty_set', () => nothing],
  ...EMAIL_CONSTRAINTS,
]);
