import { isDeepStrictEqual } from 'node:util';
import type { Definition } from '../app/ship.ts';
import { followed_by, type Stored } from '../app/stored_forms.ts';
import { with_current_keys } from './current_keys.ts';

/** What a condition may read that asks for the user's rights: all that his phone has no part in. */
const KNOWN_TO_SERVER = new Set([
  ...['CurrentUser', 'Search', 'InjectedValue', 'Message', 'TextExpression', 'ArbitraryText'],
  ...['OptionValue', 'OneOptionValue', 'AllOptionValue', 'PrimitiveLiteral', 'DateTime'],
]);
/** Phones tell what stands there, wherever the workflow reads it that they have. */
const TOLD_BY_PHONES = ['CurrentPageItem', 'ElementParent'];
/** All else of the page is known to the phone alone. */
const NOW = 'Current Date/Time';

function sources_in(stored: unknown): Set<string> {
  const types = new Set<string>();
  JSON.stringify(stored, (_, part) => {
    const is_now = part?.type === 'PageData' && part.properties?.name === NOW;
    if (typeof part?.type === 'string' && !is_now) types.add(part.type);
    return part;
  });
  return types;
}

/** The older one's members, with what only the newer one has. */
function joined(older: unknown, newer: unknown): unknown {
  const is_record = (one: unknown): one is Stored =>
    typeof one === 'object' && one !== null && !Array.isArray(one);
  if (!is_record(older) || !is_record(newer)) return older ?? newer;
  const members = Object.entries(older).map(([name, one]) => [name, joined(one, newer[name])]);
  const added = Object.entries(newer).filter(([name]) => !Object.hasOwn(older, name));
  return Object.fromEntries([...members, ...added]);
}

const known = new WeakMap<Definition, { newest: Definition; joined: Definition }>();

/**
 * Phones go on with the workflows that they have, and anybody may name an older version of the app. So
 * what the newest asks of the user who runs an event or an action, the older one asks, too: else a hole
 * that its author has mended would stay open. It asks outside services with the newest keys.
 */
export function with_current_rights(older: Definition, newest: Definition): Definition {
  if (older === newest || older._id !== newest._id) return older;
  const last = known.get(older);
  if (last?.newest === newest) return last.joined;

  const asked = new Map<string, { condition: Stored; sources: Set<string> }>();
  JSON.stringify(newest, (_, part) => {
    const condition = part?.properties?.condition;
    if (typeof part?.id !== 'string' || typeof condition !== 'object') return part;
    const sources = sources_in(condition);
    if (sources.has('CurrentUser')) asked.set(part.id, { condition, sources });
    return part;
  });
  /** With the event whose parts are being looked at. */
  let told: string[] = [];
  const with_rights = JSON.stringify(older, (_, part) => {
    if (part?.actions) {
      const read = sources_in(part);
      told = TOLD_BY_PHONES.filter((source) => read.has(source));
    }
    const right = asked.get(part?.id);
    if (!right) return part;
    const { condition, sources } = right;
    const own = part.properties?.condition;
    const is_known = [...sources].every((one) => KNOWN_TO_SERVER.has(one) || told.includes(one));
    if (!is_known || isDeepStrictEqual(own, condition)) return part;
    return { ...part, properties: { ...part.properties, condition: both(own, condition) } };
  });
  const rest: Definition = JSON.parse(with_rights);
  // The condition may ask for a field that is new, too.
  const made = {
    ...rest,
    user_types: joined(older.user_types, newest.user_types) as Definition['user_types'],
    option_sets: joined(older.option_sets, newest.option_sets),
    ...(older.settings !== undefined && { settings: with_current_keys(older, newest) }),
  };
  // To open an app takes a while, and most edits change no rights.
  const same = [older, last?.joined].find((one) => is_same_app(one, made)) ?? made;
  known.set(older, { newest, joined: same });
  return same;
}

/** The other one has the same members, perhaps in another order. */
const is_same_app = (one: Definition | undefined, other: Definition): boolean =>
  JSON.stringify(one) === JSON.stringify({ ...one, ...other });

/** A condition that is no expression is met, or never. */
const both = (own: unknown, asked: Stored): unknown => {
  if (own === false) return false;
  const is_expression = typeof own === 'object' && own !== null;
  return is_expression ? followed_by(own as Stored, { name: 'and_', args: asked }) : asked;
};
