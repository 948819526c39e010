import { isDeepStrictEqual } from 'node:util';
import { get_or_make } from '../../src/u/shared/get_or_make.ts';
import { is_creator, is_oneself } from '../app/data.ts';
import type { Definition } from '../app/ship.ts';
import { records_in, type Stored } from '../app/stored_forms.ts';
import type { AskDatabase } from './database.ts';
import { print_log } from './log.ts';
import { referred_id } from './references.ts';
import type { Store, Thing } from './store.ts';
import { wire_to } from './workflow_host.ts';
import type { AppRuntime } from './workflows/host.ts';

/** Whether a privacy role with that condition is the user's, for the thing. */
export type MeetsCondition = (condition: Stored, thing: Thing, user_id?: string) => boolean;

interface World {
  store: Store;
  served: { definition: Definition };
  open: (definition: Definition) => Promise<AppRuntime>;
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
const simple_test = (condition: Stored) =>
  simple.find((one) => isDeepStrictEqual(one.condition, condition))?.meets;

const speaking = new WeakMap<Stored, boolean>();

/** Many conditions ask for the user alone, and hold for all things of the type or for none. */
const speaks_of_thing = (condition: Stored): boolean =>
  get_or_make(speaking, condition, () => JSON.stringify(condition).includes('"InjectedValue"'));

const conditions_of = ({ user_types }: Definition): Stored[] =>
  records_in(user_types).flatMap(([, { privacy_role }]) =>
    records_in(privacy_role).flatMap(([, { condition }]) => (condition ? [condition] : [])),
  );

/** What an author can say of a thing and of the current user, the app's own runtime evaluates. */
export function role_conditions({ store, served, open, ask }: World) {
  let runtime: { definition: Definition; app?: AppRuntime } | undefined;
  /** Holds until something is written: a condition may ask for other things. */
  const known = new Map<Stored, Map<string, boolean>>();
  let known_at = 0;

  function evaluate(condition: Stored, thing: Thing, user_id?: string): boolean {
    const { database } = thing;
    const wire = wire_to({
      user_id: () => user_id ?? null,
      ask_database: (command, body) => ask(command, body, { database, sees_all: true }),
      log: print_log,
    });
    return !!runtime?.app?.holds(JSON.stringify(condition), JSON.stringify(thing), wire);
  }

  const meets: MeetsCondition = (condition, thing, user_id) => {
    const test = simple_test(condition);
    if (test) return !!user_id && test(thing, user_id);
    if (known_at !== store.version()) known.clear();
    known_at = store.version();
    const answers = get_or_make(known, condition, () => new Map<string, boolean>());
    const subject = speaks_of_thing(condition) ? [thing.id, thing.version] : [];
    const key = [thing.database, user_id, ...subject].join(' ');
    return get_or_make(answers, key, () => evaluate(condition, thing, user_id));
  };

  return {
    meets,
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
    },
  };
}
