/*
 * Answers the app's reads and writes on one channel. A request is deciphered and joined with who
 * asks and which database into an asker; then its command is looked up and its body put through
 * the entry of the same name in requests. Reads take things from the store through privacy before
 * they filter, sort or group them; modify asks privacy about the fields before it writes.
 */
import { Bucketer, group_rows, rows_after } from '../../src/db/grouping.ts';
import { numeric_operations } from '../../src/db/numeric_operations.ts';
import { body_of, optional, record, text } from './body.ts';
import { decipher } from './cipher.ts';
import { CODE_FIRST } from './code_first.ts';
import { type Requests, requests } from './database_requests.ts';
import { name_of_request, once } from './once.ts';
import type { Privacy } from './privacy.ts';
import { referred_id } from './references.ts';
import { IS_GONE, Refusal, SIGN_IN_FIRST } from './refusal.ts';
import { filter, sort, value } from './search.ts';
import type { Routes } from './server.ts';
import type { Sessions, Signed } from './sessions.ts';
import type { Fields, Store, Thing } from './store.ts';
import { database_of } from './visit.ts';
import type { WatchedSearches } from './watched_searches.ts';

/** Who asks, and which data. */
export interface Asker extends Signed {
  database: string;
  /** Names one run of the app. */
  visit?: string;
  /** The app's own workflows change things whole. */
  sees_all?: boolean;
}

/**
 * As this the server's share of a workflow knows a user who owes his code: what is his under his own
 * name is not in reach of the workflow.
 */
export const OWES_CODE = 'owes_code';

/** Answers one command of the database channel. */
export type AskDatabase = (command: string, body: object, asker: Asker) => unknown;

type Find = Pick<Requests['search'], 'type' | 'constraints'>;

interface World {
  store: Store;
  privacy: Privacy;
  searches: WatchedSearches;
}

/** What can be asked of the app's data, by the name of the command. */
function database_commands({ store, privacy, searches }: World) {
  // Adds the user's own account fields while he still owes his code. A deleted thing has no data
  // and gets nothing added.
  const with_account = (thing: Thing, fields: Fields | undefined, { owes_code }: Asker) =>
    thing.data && thing.id === owes_code ? { ...fields, ...account_in(thing.data) } : fields;

  function seen(thing: Thing | undefined, asker: Asker): Fields | undefined {
    if (asker.sees_all) return thing?.data ?? undefined;
    // The account is added even where privacy shows nothing, since spreading undefined adds no
    // fields.
    return thing && with_account(thing, privacy.seen(thing, asker.user_id), asker);
  }
  function searched(thing: Thing, asker: Asker): Fields | undefined {
    if (asker.sees_all) return thing.data ?? undefined;
    const fields = privacy.searched(thing, asker.user_id);
    // Unlike in seen, a thing that privacy keeps out of searches stays out, even one's own
    // account.
    return fields && with_account(thing, fields, asker);
  }

  function get({ id }: Requests['get'], asker: Asker) {
    const is_known = id === OWES_CODE;
    const thing = store.thing(asker.database, is_known ? (asker.owes_code ?? '') : id);
    // Under the name OWES_CODE even an asker with sees_all goes through privacy, and gets the
    // account fields besides. The answer keeps that name as its _id, in place of the real one from
    // account_in.
    const fields = seen(thing, is_known ? { ...asker, sees_all: false } : asker);
    const _source = fields && { ...fields, _id: id };
    return { found: !!_source, _id: id, _type: thing?.type, _version: thing?.version, _source };
  }

  function find({ type, constraints }: Find, asker: Asker): Fields[] {
    // Privacy comes before the constraints, so that these test only fields the asker may search;
    // otherwise a hit could give away a hidden value.
    const things = store.things(asker.database, type).map((thing) => searched(thing, asker));
    return filter(
      things.filter((thing) => thing !== undefined),
      constraints,
    );
  }

  function search(wanted: Requests['search'], asker: Asker) {
    const { sorts_list, from = 0, n, columns, extra } = wanted;
    const found = sort(find(wanted, asker), sorts_list, asker.visit);
    // With 25 found and n 10, from 10 ends at 20 and at_end is false; from 20 gives the last 5 and
    // at_end is true. The extras follow references of this page only, also in fields that columns
    // leave out.
    const page = found.slice(from, from + n);
    return {
      hits: {
        hits: page.map((thing) => ({
          _id: thing._id,
          _type: wanted.type,
          _version: store.thing(asker.database, String(thing._id))?.version,
          _source: columns ? pick(thing, ['_id', ...columns]) : thing,
        })),
      },
      at_end: from + n >= found.length,
      search_version: store.version(),
      extras: related(page, extra?.lookup).map((id) => get({ id }, asker)),
    };
  }

  function aggregate(wanted: Requests['aggregate'], asker: Asker) {
    const found = find(wanted, asker);
    return {
      fns: wanted.aggregate.fns.map(({ n, field = '' }) => {
        if (n === 'count') return found.length;
        const operation = numeric_operations.get(n);
        if (!operation) throw new Refusal(400, 'ClientError', `There is no aggregate "${n}"`);
        return operation(found.map((thing) => value(thing, field)));
      }),
      search_version: store.version(),
    };
  }

  function group_by(wanted: Requests['group_by'], asker: Asker) {
    const { groupings, aggregations, last, n } = wanted;
    const bucketer = new Bucketer<Fields>(groupings, {
      read: value,
      error: (message) => new Refusal(400, 'ClientError', message),
    });
    const rows = group_rows(find(wanted, asker), bucketer, aggregations);
    // What is left after `last` decides at_end: with 12 rows left and n 10 there are more, with 10
    // there are none.
    const rest = rows_after(rows, last);
    return {
      groups: rest.slice(0, n),
      at_end: rest.length <= n,
      search_version: store.version(),
    };
  }

  function modify({ data: { type, items } }: Requests['modify'], asker: Asker) {
    const { database, user_id, owes_code } = asker;
    // All items are checked before the one write below, so a single refused field throws and
    // nothing of the request is written. No await lies between, so no other request can change the
    // things meanwhile.
    const changes = items.map((item) => {
      const thing = store.thing(database, item.id);
      const fields = Object.values(item.changes);
      // A thing that is missing, deleted or of another type refuses each change without asking
      // privacy.
      const is_there = thing?.data && thing.type === type;
      const refused = fields.find(
        ({ key, value }) => !is_there || !privacy.binds(thing, key, value, user_id),
      );
      if (refused) {
        const message = `${refused.key} of ${item.id} can't be changed`;
        // Someone signed in gets no reason here, as signing in wouldn't help; others learn which
        // step is missing. A thing without data is gone, whoever asks.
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
    return store.write(changes, database);
  }

  return {
    get,
    mget: ({ ids }: Requests['mget'], asker: Asker) => ({
      docs: ids.map((id) => get({ id }, asker)),
    }),
    search,
    msearch: ({ searches }: Requests['msearch'], asker: Asker) => ({
      responses: searches.map((one) => search(one, asker)),
    }),
    aggregate,
    maggregate: ({ aggregates }: Requests['maggregate'], asker: Asker) => ({
      responses: aggregates.map((one) => aggregate(one, asker)),
    }),
    group_by,
    // The user is part of the wish, since what a search finds depends on who looks.
    bulk_watch: (wanted: Requests['bulk_watch'], { database, user_id }: Asker) =>
      wanted.searches.map(({ type, constraints = [] }) =>
        searches.watch({ database, user_id, type, constraints }),
      ),
    modify,
  };
}

export function open_database(world: World): AskDatabase {
  const commands: { [Command in keyof Requests]: (body: never, asker: Asker) => unknown } =
    database_commands(world);
  return (command, body, asker) => {
    // With `in`, inherited names such as "toString" would pass for commands.
    if (!Object.hasOwn(requests, command)) {
      throw new Refusal(404, 'ClientError', `The database knows no "${command}"`);
    }
    const known = command as keyof Requests;
    // The casts are needed because TypeScript can't tie a command known only at run time to the
    // type of its body; the entry of requests under the same name gives the command its body.
    return commands[known](requests[known](body, command) as never, asker);
  };
}

const enciphered_request = record({ enciphered: text });
const data_asked = record({ app_version: optional(text), temp_db: optional(text) });

/** The channel through which phones read the app's data, and inputs write to it. */
export function database_routes(
  ask: AskDatabase,
  { sessions, store }: { sessions: Sessions; store: Store },
): Routes {
  const change_once = once(store);

  return {
    'POST /elasticsearch/*': async (request, command) => {
      const body = read_body(await body_of(request, enciphered_request));
      const asker = {
        ...sessions.signed(request),
        database: database_of(data_asked(body, command)),
        visit: request.headers.get('x-kestro-pl') ?? '',
      };
      const answer = () => ask(command, body, asker);
      const is_change = command === 'modify';
      return Response.json(
        is_change ? change_once(name_of_request(request), body, answer) : answer(),
      );
    },
  };
}

function read_body({ enciphered }: { enciphered: string }): object {
  try {
    return JSON.parse(decipher(enciphered));
  } catch {
    throw new Refusal(400, 'ClientError', 'bad request from client');
  }
}

/** So that an app can tell him who he is, and ask for the code. */
function account_in({ _id, user_signed_up, authentication }: Fields): Fields {
  // Only these two are taken from authentication, so whatever else it holds isn't passed on here.
  // Without authentication both are undefined.
  const { email, '2fa': second_factor } = (authentication ?? {}) as Fields;
  return { _id, user_signed_up, authentication: { email, '2fa': second_factor } };
}

const pick = (thing: Fields, fields: string[]): Fields =>
  Object.fromEntries(Object.entries(thing).filter(([field]) => fields.includes(field)));

/** The ids that the fields refer to, each once. */
function related(things: Fields[], fields: string[] = []): string[] {
  // flatMap opens lists and drops empty fields: ['a', 'b'] and then null give 'a' and 'b'.
  const values = things.flatMap((thing) => fields.flatMap((field) => thing[field] ?? []));
  return [...new Set(values.flatMap((value) => referred_id(value) ?? []))];
}
