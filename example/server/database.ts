import { Bucketer, group_rows, rows_after } from '../../src/db/grouping.ts';
import { numeric_operations } from '../../src/db/numeric_operations.ts';
import { body_of, optional, record, text } from './body.ts';
import { decipher } from './cipher.ts';
import { type Requests, requests } from './database_requests.ts';
import { name_of_request, once } from './once.ts';
import type { Privacy } from './privacy.ts';
import { referred_id } from './references.ts';
import { IS_GONE, Refusal, SIGN_IN_FIRST } from './refusal.ts';
import { filter, sort, value } from './search.ts';
import type { Routes } from './server.ts';
import type { Sessions } from './sessions.ts';
import type { Fields, Store, Thing } from './store.ts';
import { database_of } from './visit.ts';
import type { WatchedSearches } from './watched_searches.ts';

/** Who asks, and which data. */
export interface Asker {
  user_id?: string;
  database: string;
  /** Names one run of the app. */
  visit?: string;
  /** The app's own workflows change things whole. */
  sees_all?: boolean;
}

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
  const seen = (thing: Thing | undefined, { user_id, sees_all }: Asker): Fields | undefined =>
    sees_all ? (thing?.data ?? undefined) : privacy.seen(thing, user_id);
  const searched = (thing: Thing, { user_id, sees_all }: Asker): Fields | undefined =>
    sees_all ? (thing.data ?? undefined) : privacy.searched(thing, user_id);

  function get({ id }: Requests['get'], asker: Asker) {
    const thing = store.thing(asker.database, id);
    const _source = seen(thing, asker);
    return { found: !!_source, _id: id, _type: thing?.type, _version: thing?.version, _source };
  }

  function find({ type, constraints }: Find, asker: Asker): Fields[] {
    const things = store.things(asker.database, type).map((thing) => searched(thing, asker));
    return filter(
      things.filter((thing) => thing !== undefined),
      constraints,
    );
  }

  function search(wanted: Requests['search'], asker: Asker) {
    const { sorts_list, from = 0, n, columns, extra } = wanted;
    const found = sort(find(wanted, asker), sorts_list, asker.visit);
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
    const rest = rows_after(rows, last);
    return {
      groups: rest.slice(0, n),
      at_end: rest.length <= n,
      search_version: store.version(),
    };
  }

  function modify({ data: { type, items } }: Requests['modify'], { database, user_id }: Asker) {
    const changes = items.map((item) => {
      const thing = store.thing(database, item.id);
      const fields = Object.values(item.changes);
      const is_there = thing?.data && thing.type === type;
      const refused = fields.find(
        ({ key, value }) => !is_there || !privacy.binds(thing, key, value, user_id),
      );
      if (refused) {
        const message = `${refused.key} of ${item.id} can't be changed`;
        const reason = !thing?.data ? IS_GONE : user_id ? undefined : SIGN_IN_FIRST;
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
    if (!Object.hasOwn(requests, command)) {
      throw new Refusal(404, 'ClientError', `The database knows no "${command}"`);
    }
    const known = command as keyof Requests;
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
        user_id: sessions.user(request),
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

const pick = (thing: Fields, fields: string[]): Fields =>
  Object.fromEntries(Object.entries(thing).filter(([field]) => fields.includes(field)));

/** The ids that the fields refer to, each once. */
function related(things: Fields[], fields: string[] = []): string[] {
  const values = things.flatMap((thing) => fields.flatMap((field) => thing[field] ?? []));
  return [...new Set(values.flatMap((value) => referred_id(value) ?? []))];
}
