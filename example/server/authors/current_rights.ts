import { isDeepStrictEqual } from 'node:util';
import { is_plain_record } from '../../../src/u/shared/k_object/kinds.ts';
import type { Definition } from '../../app/ship.ts';
import { followed_by, type Stored } from '../../app/stored_forms.ts';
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

/** Those of "one and another and a third". */
function parts_of(condition: Stored): Stored[] {
  const messages: Stored[] = [];
  for (let one = condition.next; one; one = (one as Stored).next) messages.push(one as Stored);
  const parts: Stored[] = [];
  while (messages.at(-1)?.name === 'and_' && is_expression(messages.at(-1)?.args)) {
    parts.unshift(...parts_of(messages.pop()?.args as Stored));
  }
  if (!parts.length) return [condition];
  const { next: _, ...source } = condition;
  const links = messages.map(({ next: __, ...message }) => message);
  return [links.length ? followed_by(source, ...links) : source, ...parts];
}

const is_expression = (stored: unknown): stored is Stored =>
  typeof stored === 'object' && stored !== null;

/** The older one's members, with what only the newer one has. */
function joined(older: unknown, newer: unknown): unknown {
  if (!is_plain_record(older) || !is_plain_record(newer)) return older ?? newer;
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

  const asked = new Map<string, Stored>();
  JSON.stringify(newest, (_, part) => {
    const condition = part?.properties?.condition;
    if (typeof part?.id !== 'string' || !is_expression(condition)) return part;
    if (sources_in(condition).has('CurrentUser')) asked.set(part.id, condition);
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
    const own = part?.properties?.condition;
    if (!right || isDeepStrictEqual(own, right)) return part;
    const can_be_asked = (one: Stored) =>
      [...sources_in(one)].every((source) => KNOWN_TO_SERVER.has(source) || told.includes(source));
    const own_parts = is_expression(own) ? parts_of(own) : [];
    // Of a box that older views lack, say, nobody can tell whether it is ticked. Who he is, the server knows.
    const rights = can_be_asked(right)
      ? [right]
      : parts_of(right).filter(
          (one) =>
            sources_in(one).has('CurrentUser') &&
            can_be_asked(one) &&
            !own_parts.some((known) => isDeepStrictEqual(known, one)),
        );
    if (!rights.length) return part;
    return { ...part, properties: { ...part.properties, condition: rights.reduce(both, own) } };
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
  return is_expression(own) ? followed_by(own, { name: 'and_', args: asked }) : asked;
};
