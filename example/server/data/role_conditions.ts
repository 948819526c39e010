import { isDeepStrictEqual } from 'node:util';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import { is_creator, is_oneself } from '../../app/data.ts';
import type { Definition } from '../../app/ship.ts';
import { records_in, type Stored } from '../../app/stored_forms.ts';
import { print_log } from '../log.ts';
import { referred_id } from '../references.ts';
import type { AppRuntime } from '../runtime/host.ts';
import { in_turns, type Work } from '../turns.ts';
import { wire_to } from '../workflows/workflow_host.ts';
import type { AskDatabase } from './database.ts';
import type { Fields, Store, Thing, Written } from './store.ts';

/** Whether a privacy role with that condition is the user's, for the thing. */
export type MeetsCondition = (condition: Stored, thing: Thing, user_id?: string) => boolean;

interface World {
  store: Store;
  served: { definition: Definition };
  open: (definition: Definition) => Promise<AppRuntime>;
  /** Reads all that there is, whoever may see it. */
  ask: AskDatabase;
}

/** These need no runtime. Nobody's things belong to nobody. */
const simple = [
  {
    condition: is_creator,
    meets: ({ data }: Thing, user_id: string) => referred_id(data?.['Created By']) === user_id,
  },
  {
    condition: is_oneself,
    meets: ({ type, id }: Thing, user_id: string) => type === 'user' && id === user_id,
  },
];
type SimpleTest = Partial<(typeof simple)[number]>;
const simple_tests = new WeakMap<Stored, SimpleTest>();
const simple_test = (condition: Stored) =>
  get_or_make(
    simple_tests,
    condition,
    (): SimpleTest => simple.find((one) => isDeepStrictEqual(one.condition, condition)) ?? {},
  ).meets;

const reading = new WeakMap<Stored, unknown[]>();

/** What the condition asks of the thing first, wherever it does. */
const asked_of_thing = (condition: Stored): unknown[] =>
  get_or_make(reading, condition, () => {
    const names = new Set<unknown>();
    JSON.stringify(condition, (_, part) => {
      if (part?.type === 'InjectedValue') names.add(part.next?.name);
      return part;
    });
    return [...names];
  });

interface Answer {
  holds: boolean;
  /** The one that was asked about; without its data where the store still has them. */
  thing: Thing;
  user_id?: string;
  /** The last write to the store, when it was last right. */
  at: number;
  /** The other things that were read, with their versions. Nothing where a search may give something else. */
  read?: Map<string, number>;
}

/** As the database answers. */
interface ReadThing {
  _version?: number;
}

/** Stands for all things that say the same: what else the condition reads, it reads of the things themselves. */
const ANY_THING = 'any thing';

/** In milliseconds. */
const TOLD_AFTER = 100;

/** Each takes some hundred bytes. */
const MOST_ANSWERS = 1_000_000;

const conditions_of = ({ user_types }: Definition): Stored[] =>
  records_in(user_types).flatMap(([, { privacy_role }]) =>
    records_in(privacy_role).flatMap(([, { condition }]) => (condition ? [condition] : [])),
  );

const known_names = new WeakMap<Definition, string[]>();

/** The names of the fields on which rights rest, among others. None where the thing alone decides. */
const names_in = (definition: Definition): string[] =>
  get_or_make(known_names, definition, () => {
    const conditions = conditions_of(definition);
    const names = new Set<string>();
    if (conditions.every(simple_test)) return [];
    JSON.stringify(conditions, (_, part) => {
      if (typeof part?.name === 'string') names.add(part.name);
      return part;
    });
    return [...names];
  });

/** What an author can say of a thing and of the current user, the app's own runtime evaluates. */
export function role_conditions({ store, served, open, ask }: World) {
  let runtime: { definition: Definition; app?: AppRuntime } | undefined;
  /** To evaluate a condition for each of many things takes long, and most writes change none of it. */
  const known = new Map<Stored, Map<string, Answer>>();
  let count = 0;
  /** The things that conditions read, as of the last write: thousands ask for the same team. */
  const things = new Map<string, ReadThing>();
  let things_at = 0;
  /** When somebody's rights to things changed that nobody wrote to. */
  const turns = new Map<string, number>();
  /** The same for everybody: when the server started, or other roles were published. */
  let changed_for_all = names_in(served.definition).length ? Date.now() : 1;
  let tell = (_database: string, _user_id?: string): void => {};
  /** Things of which conditions may have read what is another now. */
  let changed = new Set<string>();
  let is_checking = false;

  const untold = new Set<string>();

  /** Who joins a team may see thousands of things from then on: he is told once. */
  function turn({ thing: { database }, user_id }: Answer): void {
    const key = `${database} ${user_id}`;
    turns.set(key, Math.max(Date.now(), (turns.get(key) ?? 0) + 1));
    if (untold.has(key)) return;
    untold.add(key);
    setTimeout(() => {
      untold.delete(key);
      tell(database, user_id);
    }, TOLD_AFTER);
  }

  function* check_again(): Work<void> {
    while (changed.size) {
      const ids = changed;
      changed = new Set();
      for (const [condition, answers] of known) {
        for (const answer of answers.values()) {
          yield;
          const { thing, user_id, read } = answer;
          const is_changed = (id: string) => id !== thing.id && ids.has(`${thing.database} ${id}`);
          if (read && ![...read.keys()].some(is_changed)) continue;
          const now = thing.data ? thing : store.thing(thing.database, thing.id);
          if (now) meets(condition, now, user_id);
        }
      }
    }
  }

  function read_thing(database: string, id: string): ReadThing {
    if (things_at !== store.version()) things.clear();
    things_at = store.version();
    const read = () => ask('get', { id }, { database }) as ReadThing;
    return get_or_make(things, `${database} ${id}`, read);
  }
  const version_of = (database: string, id: string): number =>
    read_thing(database, id)._version ?? 0;

  function evaluate(condition: Stored, thing: Thing, user_id?: string): Answer {
    const { database } = thing;
    const read = new Map<string, number>();
    let has_searched = false;
    const wire = wire_to({
      user_id: () => user_id ?? null,
      ask_database(command, body) {
        const { id } = body as { id?: string };
        if (command === 'get' && id) {
          const thing = read_thing(database, id);
          read.set(id, thing._version ?? 0);
          return thing;
        }
        has_searched = true;
        return ask(command, body, { database });
      },
      log: print_log,
    });
    const holds = !!runtime?.app?.holds(JSON.stringify(condition), JSON.stringify(thing), wire);
    return {
      holds,
      thing: thing.id === ANY_THING ? thing : { ...thing, data: null },
      user_id,
      at: store.version(),
      read: has_searched ? undefined : read,
    };
  }

  function is_right(answer: Answer): boolean {
    const { at, read, thing } = answer;
    if (at === store.version()) return true;
    if (!read) return false;
    for (const [id, version] of read) if (version_of(thing.database, id) !== version) return false;
    answer.at = store.version();
    return true;
  }

  /**
   * The fields that the condition asks for: thousands of orders may belong to one shop. Nothing where it
   * reads more than fields, or long lists.
   */
  function what_is_asked(condition: Stored, { type, data }: Thing): Fields | undefined {
    const fields = served.definition.user_types?.[type.replace(/^custom\./, '')]?.fields ?? {};
    const values: Fields = {};
    for (const name of asked_of_thing(condition)) {
      if (typeof name !== 'string') return undefined;
      if (name !== 'Created By' && !Object.hasOwn(fields, name)) return undefined;
      const value = data?.[name] ?? null;
      if (typeof value === 'object' && value !== null) return undefined;
      values[name] = value;
    }
    return values;
  }

  const meets: MeetsCondition = (condition, thing, user_id) => {
    const test = simple_test(condition);
    if (test) return !!user_id && test(thing, user_id);
    // Until the app is open nobody can tell, and the answer is not worth keeping.
    if (!runtime?.app) return false;
    if (count > MOST_ANSWERS) {
      known.clear();
      count = 0;
    }
    const answers = get_or_make(known, condition, () => new Map<string, Answer>());
    const data = what_is_asked(condition, thing);
    const asked = data ? { ...thing, id: ANY_THING, version: 0, data } : thing;
    const key = [thing.database, user_id, data ? JSON.stringify(data) : thing.id].join(' ');
    const answer = answers.get(key);
    const is_same = answer?.thing.version === asked.version;
    if (is_same && is_right(answer)) return answer.holds;
    const fresh = evaluate(condition, asked, user_id);
    answers.set(key, fresh);
    if (!answer) count++;
    if (is_same && answer.holds !== fresh.holds) turn(fresh);
    return fresh.holds;
  };

  return {
    meets,
    /** Whose rights to things may have changed, though nobody wrote to these, finds out soon after a write. */
    check(written: Written[]): void {
      const names = names_in(served.definition);
      for (const { database, before, after } of written) {
        const is_other = (name: string) =>
          !isDeepStrictEqual(before?.data?.[name], after.data?.[name]);
        if (names.some(is_other)) changed.add(`${database} ${after.id}`);
      }
      if (is_checking || !changed.size) return;
      is_checking = true;
      const failed = (error: unknown) => void print_log('error', 'Rights were not checked', error);
      setImmediate(() =>
        in_turns(check_again())
          .catch(failed)
          .finally(() => {
            is_checking = false;
          }),
      );
    },
    /** When the user's rights last changed in that way, as far as this server knows. */
    changed_at: (database: string, user_id?: string): number =>
      Math.max(turns.get(`${database} ${user_id}`) ?? 0, changed_for_all),
    change_for_all(): void {
      changed_for_all = Date.now();
    },
    on_change(listener: typeof tell): void {
      tell = listener;
    },
    /** The runtime opens after the app was served, and before the next request is answered. */
    async ready(): Promise<void> {
      const { definition } = served;
      if (runtime?.definition === definition) return;
      const is_needed = !conditions_of(definition).every(simple_test);
      // The author may be in the midst of an edit. Without the runtime, such a condition is nobody's.
      const failed = (error: unknown) =>
        void print_log('error', 'The app can not be opened', error);
      const app = is_needed ? await open(definition).catch(failed) : undefined;
      runtime = { definition, app: app ?? undefined };
      // Those are of conditions that the app had before.
      known.clear();
      count = 0;
    },
  };
}
