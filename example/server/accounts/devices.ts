import { hash, randomUUID } from 'node:crypto';
import { NO_USER } from '../../../src/constants/db.ts';
import type { Routes } from '../answer.ts';
import { body_of, optional, record, text } from '../body.ts';
import type { Store } from '../data/store.ts';
import { reference, referred_id } from '../references.ts';
import { Visit } from '../visit.ts';
import type { Sessions } from './sessions.ts';

const device = record({ token: text, oldToken: optional(text), type: text });

/** As things name it. No app defines the type. */
export const DEVICE = 'custom.static.device';

export interface Device {
  /** By which the makers of phones know it. */
  token: string;
  /** "ios" or "android". */
  type: string;
}

type Holder = Pick<Visit, 'signed' | 'database' | 'session'>;

export type Devices = ReturnType<typeof devices>;

/** The phones that take push messages: things that an app can search, each with whoever holds it. */
export function devices(store: Store) {
  /** Of the things, by their tokens, which nobody may read. */
  const ids = store.kept<string>('device');
  /** Begin with the session, and go on with the database and the id. */
  const in_sessions = store.kept<true>('device in session');
  const key_of = (token: string, database: string): string =>
    `${database} ${hash('sha256', token)}`;

  return {
    /** A phone that has a new token stays the same thing. */
    note({ token, type }: Device, holder: Holder, old_token = token): void {
      const { database, session } = holder;
      const { user_id } = holder.signed();
      const [key, old_key] = [key_of(token, database), key_of(old_token, database)];
      const newer_id = ids.get(key);
      const id = ids.get(old_key) ?? newer_id ?? randomUUID();
      const place = session && `${session} ${database} ${id}`;
      if (place && !in_sessions.get(place)) in_sessions.put(place, true);
      const known = store.thing(database, id)?.data;
      const is_new = known?.push_notification_token !== token || known.device_type !== type;
      if (!is_new && referred_id(known.current_user) === user_id) return;
      const changes = {
        push_notification_token: token,
        device_type: type,
        current_user: user_id ? reference(user_id) : null,
        ...(!known && { 'Created By': reference(user_id ?? NO_USER) }),
      };
      store.together(() => {
        ids.drop(old_key);
        ids.put(key, id);
        store.write([{ id, type: DEVICE, changes }], database);
        // Another request has told the new token before.
        if (newer_id && newer_id !== id) {
          store.write([{ id: newer_id, type: DEVICE, changes: null }], database);
        }
      });
    },
    /** A phone that was lost, say, shows no more messages for whoever has ended its session elsewhere. */
    session_ends(session: string, user_id: string): void {
      for (const [place] of in_sessions.under(`${session} `)) {
        in_sessions.drop(place);
        const [, database = '', id = ''] = place.split(' ');
        const holder = store.thing(database, id)?.data?.current_user;
        if (referred_id(holder) !== user_id) continue;
        store.write([{ id, type: DEVICE, changes: { current_user: null } }], database);
      }
    },
    /** Nothing for a thing that is no device, or is gone. */
    find(id: string, database: string): Device | undefined {
      const thing = store.thing(database, id);
      return thing?.type === DEVICE && thing.data ? device_in(thing.data) : undefined;
    },
    all: (database: string): Device[] =>
      store.things(database, DEVICE).map(({ data }) => device_in(data ?? {})),
  };
}

const device_in = ({ push_notification_token, device_type }: Record<string, unknown>): Device => ({
  token: String(push_notification_token),
  type: String(device_type),
});

/** "GET /devices" shows them to tests: kind of device by token. */
export function device_routes(known: Devices, sessions: Sessions): Routes {
  return {
    'POST /api/1.1/mobile/update-user-device': async (request) => {
      const { oldToken, ...told } = await body_of(request, device);
      known.note(told, new Visit(request, sessions), oldToken);
      return Response.json({});
    },
    'GET /devices': () =>
      Response.json(Object.fromEntries(known.all('live').map(({ token, type }) => [token, type]))),
  };
}
