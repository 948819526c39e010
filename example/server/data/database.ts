/*
 * Answers the commands by which clients read and change an app's things, from the enciphered
 * request to the JSON reply. A body is deciphered and parsed, checked against the shape of its
 * command, and handed to one of two groups: plain functions that answer directly, and generators
 * that yield so that other work can run in between. Searches, aggregates and groupings work on the
 * fields that privacy leaves to the asker, or on whole things when he has sees_all.
 */
import { Bucketer, group_rows, rows_after } from '../../../src/db/in_memory/grouping.ts';
import { numeric_operations } from '../../../src/db/in_memory/numeric_operations.ts';
import { CODE_FIRST } from '../accounts/code_first.ts';
import type { Sessions, Signed } from '../accounts/sessions.ts';
import { name_of_run } from '../accounts/visitors.ts';
import type { Routes } from '../answer.ts';
import { body_of, long_text, optional, record, text } from '../body.ts';
import { CLIENT_ADDRESS } from '../incoming.ts';
import { name_of_request, once } from '../once.ts';
import { referred_id } from '../references.ts';
import { bad_request, IS_GONE, Refusal, SIGN_IN_FIRST } from '../refusal.ts';
import { at_once, in_turns, type Turns, type Work } from '../turns.ts';
import { database_of } from '../visit.ts';
import { refuse_many_values } from '../weight.ts';
import { answer_batch, batch_of } from './batches.ts';
import { decipher } from './cipher.ts';
import { type Requests, requests } from './database_requests.ts';
import type { Privacy } from './privacy.ts';
import { type Found, filter, first_sorted, value } from './search.ts';
import type { Fields, Store, Thing } from './store.ts';
import type { WatchedSearches } from './watched_searches.ts';

/** Who asks, and which data. */
interface Asker extends Signed {
  database: string;
  /** Names one run of the app. */
  visit?: string;
  /** The address of the client. */
  from?: string;
  /** The app's own workflows change things whole. */
  sees_all?: boolean;
}

/**
 * As this the server's share of a workflow knows a user who owes his code: what is his under his own
 * name is not in reach of the workflow.
 */
export const OWES_CODE = 'owes_code';

/** Answers one command of the database channel. */
export type AskDatabase = (command: string, body: unknown, asker: Asker) => unknown;

type Find = Pick<Requests['search'], 'type' | 'constraints'>;

interface World {
  store: Store;
  privacy: Privacy;
  searches: WatchedSearches;
}

/** What can be asked of the app's data, by the name of the command. */
function database_commands({ store, privacy, searches }: World) {
  // Without owes_code no id is equal, so the fields pass unchanged, also when they are undefined.
  const with_account = (thing: Thing, fields: Fields | undefined, { owes_code }: Asker) =>
    thing.data && thing.id === owes_code ? { ...fields, ...account_in(thing.data) } : fields;

  function seen(thing: Thing | undefined, asker: Asker): Fields | undefined {
    if (asker.sees_all) return thing?.data ?? undefined;
    // The account is added even where privacy shows nothing, since spreading undefined adds no
    // fields. So he who owes his code can get his own thing by its id.
    return thing && with_account(thing, privacy.seen(thing, asker.user_id), asker);
  }
  function searched(thing: Thing, asker: Asker): Fields | undefined {
    if (asker.sees_all) return thing.data ?? undefined;
    const fields = privacy.searched(thing, asker.user_id);
    // Unlike in seen, nothing stays nothing here: a thing that searches may not find isn't brought
    // back by its account fields.
    return fields && with_account(thing, fields, asker);
  }

  function get({ id }: Requests['get'], asker: Asker) {
    const is_known = id === OWES_CODE;
    const thing = store.thing(asker.database, is_known ? (asker.owes_code ?? '') : id);
    // Dropping sees_all keeps a workflow from getting the whole user under this name. It gets what
    // privacy shows and the few account fields.
    const fields = seen(thing, is_known ? { ...asker, sees_all: false } : asker);
    // The id comes last to win over the stored one: whoever asked for OWES_CODE gets that name
    // back, not the real id.
    const _source = fields && { ...fields, _id: id };
    // One that he may not see is for him as if it had never been.
    const { type, version } = (_source || !thing?.data ? thing : undefined) ?? {};
    // A thing without data still tells its type and version, with found false; one that is hidden
    // tells neither.
    return { found: !!_source, _id: id, _type: type, _version: version, _source };
  }

  /** As things are when it begins, whatever is written meanwhile. */
  const find = ({ type, constraints }: Find, asker: Asker): Work<Found[]> =>
    filter(store.things(asker.database, type), constraints, (thing) => searched(thing, asker));

  function* search(wanted: Requests['search'], asker: Asker) {
    const { sorts_list, from = 0, n, columns, extra } = wanted;
    yield* store.load_things(asker.database, wanted.type);
    // Nothing yields between this and the taking of the list in find, so version and list belong
    // to the same moment. Read after the filtering, it could cover writes that the hits lack.
    const search_version = store.version();
    const found = yield* find(wanted, asker);
    // With from 20 and n 10 the first 30 are asked for and the slice drops 20 of them. If 35 were
    // found, at_end is false, as 30 is less than 35.
    const first = yield* first_sorted(found, from + n, sorts_list, asker.visit);
    const page = first.slice(from);
    // The id is sent whatever columns are named, and an empty list leaves just the id. The extras
    // are looked up in the full fields, so a lookup field needn't be among the columns.
    const shown = columns && new Set(['_id', ...columns]);
    return {
      hits: {
        hits: page.map(({ thing, fields }) => ({
          _id: thing.id,
          _type: wanted.type,
          _version: thing.version,
          _source: shown ? pick(fields, shown) : fields,
        })),
      },
      at_end: from + n >= found.length,
      search_version,
      extras: related(
        page.map(({ fields }) => fields),
        extra?.lookup,
      ).map((id) => get({ id }, asker)),
    };
  }

  function* aggregate(wanted: Requests['aggregate'], asker: Asker) {
    yield* store.load_things(asker.database, wanted.type);
    const search_version = store.version();
    const found = yield* find(wanted, asker);
    return {
      fns: wanted.aggregate.fns.map(({ n, field = '' }) => {
        // A count needs no field and is no numeric operation, so it has to be answered before the
        // lookup below, which would refuse it.
        if (n === 'count') return found.length;
        const operation = numeric_operations.get(n);
        if (!operation) throw bad_request(`There is no aggregate "${n}"`);
        return operation(found.map(({ fields }) => value(fields, field)));
      }),
      search_version,
    };
  }

  function* group_by(wanted: Requests['group_by'], asker: Asker) {
    const { groupings, aggregations, last, n } = wanted;
    yield* store.load_things(asker.database, wanted.type);
    const search_version = store.version();
    const bucketer = new Bucketer<Found>(groupings, {
      read: ({ fields }, field) => value(fields, field),
      error: bad_request,
    });
    const rows = group_rows(yield* find(wanted, asker), bucketer, aggregations);
    // All rows are grouped anew for each page, and the page begins after the buckets of the last
    // row that the client has. With 12 rows left and n 10, ten are sent and at_end is false.
    const rest = rows_after(rows, last);
    return {
      groups: rest.slice(0, n),
      at_end: rest.length <= n,
      search_version,
    };
  }

  function modify({ data: { type, items } }: Requests['modify'], asker: Asker) {
    const { database, user_id, owes_code } = asker;
    const changes = items.map((item) => {
      const thing = store.thing(database, item.id);
      // The names under which the changes are listed don't count; each record carries its own key.
      // If two have the same key, both are checked and the later value is written.
      const fields = Object.values(item.changes);
      const is_there = thing?.data && thing.type === type;
      // A missing thing, or one of another type than was claimed, has its first change refused
      // without asking privacy.
      const refused = fields.find(
        ({ key, value }) => !is_there || !privacy.binds(thing, key, value, user_id),
      );
      if (refused) {
        const message = `${refused.key} of ${item.id} can't be changed`;
        // A signed-in user gets no reason, as signing in wouldn't help him. Where the thing has no
        // data, IS_GONE goes before all of these.
        const who = user_id ? undefined : owes_code ? CODE_FIRST : SIGN_IN_FIRST;
        const reason = thing?.data ? who : IS_GONE;
        throw new Refusal(401, 'Unauthorized', message, reason);
      }
      return {
        id: item.id,
        type,
        changes: Object.fromEntries(fields.map(({ key, value }) => [key, value])),
      };
    });
    // Reached only when no item was refused, since the map above throws first. So one forbidden
    // change keeps the whole list from being written.
    return store.write(changes, database, { user_id });
  }

  // These never yield, so nothing else runs between the checks in modify and its write.
  const quick = { get, modify };
  /** They look at all things of a type. */
  const long = {
    search,
    aggregate,
    group_by,
    *bulk_watch(wanted: Requests['bulk_watch'], { database, user_id, from }: Asker) {
      const watched: unknown[] = [];
      for (const { type, constraints = [] } of wanted.searches) {
        // Gives way before each search, so that a long list doesn't hold up the others. The
        // answers keep the order of the searches.
        yield;
        watched.push(searches.watch({ database, user_id, type, constraints }, from));
      }
      return watched;
    },
  };
  return { quick, long };
}

/**
 * Each command takes a body of its own type. A parameter of type never lets them all fit one
 * signature, at the price of the cast in answer.
 */
type Commands<Name extends keyof Requests, Answer> = {
  [Command in Name]: (body: never, asker: Asker) => Answer;
};

export function open_database(world: World) {
  const { quick, long } = database_commands(world);
  const quick_commands: Commands<keyof typeof quick, unknown> = quick;
  const long_commands: Commands<keyof typeof long, Work<unknown>> = long;

  function answer<Answer>(
    [command, body, asker]: Parameters<AskDatabase>,
    finish: (work: Work<unknown>) => Answer,
  ): unknown {
    // Only own names count, otherwise an inherited one such as "constructor" would pass. The
    // lookups below rely on this check.
    if (!Object.hasOwn(requests, command)) {
      throw new Refusal(404, 'ClientError', `The database knows no "${command}"`);
    }
    const known = command as keyof Requests;
    // A body of the wrong shape throws here, before any command has begun.
    const wanted = requests[known](body, command) as never;
    return known in long_commands
      ? finish(long_commands[known as keyof typeof long](wanted, asker))
      : quick_commands[known as keyof typeof quick](wanted, asker);
  }
  // Finishes the work within the call, so the caller has the answer itself and not a promise.
  const ask: AskDatabase = (...asked) => answer(asked, at_once);
  return {
    ask,
    /** The same for who can wait: others have their turns meanwhile. */
    ask_in_turns: async (
      command: string,
      body: unknown,
      asker: Asker,
      turns?: Turns,
    ): Promise<unknown> => answer([command, body, asker], (work) => in_turns(work, turns)),
  };
}

const enciphered_request = record({ enciphered: long_text });
/**
 * Taken from the same body as the command, to choose the database before the command's own shape
 * is checked.
 */
const data_asked = record({ app_version: optional(text), temp_db: optional(text) });

/** The channel through which phones read the app's data, and inputs write to it. */
export function database_routes(
  { ask, ask_in_turns }: ReturnType<typeof open_database>,
  { sessions, store }: { sessions: Sessions; store: Store },
): Routes {
  const change_once = once(store);

  return {
    'POST /elasticsearch/*': async (request, command) => {
      const body = read_body(await body_of(request, enciphered_request), store);
      const asker = {
        ...sessions.signed(request),
        database: database_of(data_asked(body, command)),
        visit: name_of_run(request),
        from: request.headers.get(CLIENT_ADDRESS) ?? '',
      };
      const batch = batch_of(command, body);
      if (batch) {
        // Each part of a batch is asked for the same asker and database.
        return answer_batch(batch, (one, asked, turns) => ask_in_turns(one, asked, asker, turns));
      }
      // A change goes through ask, so it is finished inside the callback of change_once. The other
      // commands may wait for their turns.
      return Response.json(
        command === 'modify'
          ? change_once(name_of_request(request), body, () => ask(command, body, asker))
          : await ask_in_turns(command, body, asker),
      );
    },
  };
}

function read_body({ enciphered }: { enciphered: string }, { with_files }: Store): object {
  try {
    const text = with_files(decipher(enciphered));
    // Counted before parsing, so that a body with too many values is refused before objects are
    // made of it, and after with_files, so that what this returns is what is counted.
    refuse_many_values(Buffer.from(text));
    return JSON.parse(text);
  } catch (error) {
    // A Refusal keeps its own status and message. Any other failure, such as broken JSON, gets the
    // same general answer.
    throw error instanceof Refusal ? error : bad_request('bad request from client');
  }
}

/** So that an app can tell him who he is, and ask for the code. */
function account_in({ _id, user_signed_up, authentication }: Fields): Fields {
  // Just these two are passed on; whatever else the authentication holds stays behind.
  const { email, '2fa': second_factor } = (authentication ?? {}) as Fields;
  return { _id, user_signed_up, authentication: { email, '2fa': second_factor } };
}

const pick = (thing: Fields, fields: Set<string>): Fields =>
  Object.fromEntries(Object.entries(thing).filter(([field]) => fields.has(field)));

/** The ids that the fields refer to, each once. */
function related(things: Fields[], fields?: string[]): string[] {
  // Without fields the set is empty, so nothing is looked up.
  const lookup = new Set(fields);
  // Lists are opened by one level: a field with one reference and another with a list of three
  // give four values.
  const values = things.flatMap((thing) => Object.values(pick(thing, lookup)).flat());
  return [...new Set(values.flatMap((value) => referred_id(value) ?? []))];
}
