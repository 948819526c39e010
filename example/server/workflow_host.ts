/*
 * Gives one workflow call its access to the store, the accounts and the phone's visit, and carries
 * its requests across as JSON text. Members that change something raise a flag, by which
 * `together` decides whether finished steps are written along with the change. Mails gather
 * meanwhile and leave only once `together` has succeeded. When the same call comes again, `done`
 * gives back the steps it noted before and renews the sign-in that went with them.
 */
import { randomBytes } from 'node:crypto';
import type { Accounts, Grant } from './accounts.ts';
import type { Appointments } from './appointments.ts';
import type { AskDatabase } from './database.ts';
import type { Devices } from './devices.ts';
import type { Files } from './files.ts';
import { print_log } from './log.ts';
import type { Mail } from './mails.ts';
import { address_near } from './places.ts';
import { error_record } from './refusal.ts';
import type { Change, Store } from './store.ts';
import type { Became, Visit } from './visit.ts';
import type { CallStorage, Done, Host, Planned, Stop, Wire } from './workflows/host.ts';

/**
 * Shared by all calls, while a `Run` belongs to one of them.
 */
export interface World {
  store: Store;
  ask: AskDatabase;
  accounts: Accounts;
  files: Files;
  devices: Devices;
  appointments: Appointments;
  send(mail: Mail): void;
  /** Where the server is: requests may name any host. */
  url(): string;
  /** Where the web pages of the app are that has this one, if it is one. */
  web_pages?(page_id: string): string | undefined;
}

/** A step, with the user who has signed in or out meanwhile. */
export type Noted = Done & { became?: Became };

interface Run {
  /** Names the call in the store. */
  name: string;
  visit: Visit;
  /**
   * Goes before a token in `page_url`.
   */
  mobile_password_reset_token?: string;
  page_id?: string;
  /** With the link's token, where a web page was opened by one. */
  page_url?: string;
}

/** What one call may do here. `updates` become the new versions of what it writes. */
export function host_of(
  { name, visit, mobile_password_reset_token, page_id, page_url }: Run,
  { store, ask, accounts, files, devices, appointments, send, url, web_pages }: World,
): { host: Host; updates: Record<string, number> } {
  // Steps are kept under the call's name and their path, stops under the id of their run.
  const steps = store.kept<Noted>('step');
  const stops = store.kept<Stop & { user_id?: string }>('stop');
  // Handed out before anything has run and filled by each `write`; a later version of the same
  // thing replaces the earlier one.
  const updates: Record<string, number> = {};
  /** Steps that have changed nothing are noted with the next that does. */
  const unnoted = new Map<string, Noted>();
  const mails: Mail[] = [];
  let has_changed = false;
  // The flag rises before the function runs, so a member that finds nothing and gives null counts
  // as a change, too.
  const changing = <Args extends unknown[], T>(fn: (...args: Args) => T) => {
    return (...args: Args): T => {
      has_changed = true;
      return fn(...args);
    };
  };

  function together<T>(fn: () => T): T {
    has_changed = false;
    // Mails left over from a block that threw must not go out with this one.
    mails.length = 0;
    // The visit lives outside the store, so `attempt` puts its fields back if the block or the
    // store throws.
    const result = visit.attempt(() =>
      store.together(() => {
        const made = fn();
        if (!has_changed) return made;
        // Written in the same block as the change, so that a repeated call finds both the change
        // and the steps that led to it.
        for (const [path, done] of unnoted) steps.put(`${name} ${path}`, done);
        unnoted.clear();
        return made;
      }),
    );
    for (const mail of mails) send(mail);
    return result;
  }

  const host: Host = {
    together,
    // Read anew at each call, since `become` may have changed the user within the same run.
    user_id: () => visit.user_id ?? null,
    ask_database: (command, body, sees_all) =>
      ask(command, body, {
        ...{ user_id: visit.user_id, database: visit.database, visit: visit.name },
        sees_all,
      }),
    write: changing((changes: Change[]) => {
      Object.assign(updates, store.write(changes, visit.database));
    }),

    done() {
      // The space ends the name, so a longer name with the same beginning does not match. With the
      // name "a b", the key "a b 3" gives the path "3".
      const known = steps.under(`${name} `);
      const became = known.findLast(([, done]) => done.became)?.[1].became;
      if (became) visit.become_again(became);
      return Object.fromEntries(known.map(([key, done]) => [key.slice(name.length + 1), done]));
    },
    note_done: (path, done) => void unnoted.set(path, { ...done, became: visit.became }),
    note_calling: changing((path: string) =>
      steps.put(`${name} ${path}`, { result: {}, changes: {}, is_calling: true }),
    ),
    take_stop: changing((run_id: string, action_id: string) => {
      // A stop is handed out once, and only for the same action and user. Otherwise it stays where
      // it is and the caller gets null.
      const stop = stops.get(run_id);
      if (stop?.action_id !== action_id || stop.user_id !== visit.user_id) return null;
      stops.drop(run_id);
      return stop;
    }),
    note_stop: changing((run_id: string, stop: Stop) =>
      stops.put(run_id, { ...stop, user_id: visit.user_id }),
    ),

    become: changing((user_id: string | null, stays: boolean) =>
      visit.become(user_id ?? undefined, stays),
    ),
    end_sessions: changing((user_id: string, but_this_one: boolean) => {
      visit.end_sessions(user_id, but_this_one);
      accounts.end_links(user_id);
    }),
    end_links: changing(accounts.end_links),
    find_user: (email) => accounts.find_user(visit.database, email) ?? null,
    find_login: (provider, id) => accounts.find_login(visit.database, provider, id) ?? null,
    user_with: async (email, password) =>
      (await accounts.user_with(visit.database, email, password, visit.from)) ?? null,
    hash_password: (password) => accounts.hash_password(password, visit.from),
    // Nine bytes are 72 bits, which base64url writes as 12 characters without padding.
    random_password: async () => randomBytes(9).toString('base64url'),
    set_password: changing(accounts.set_password),
    make_token: changing((grant: Grant, milliseconds: number) =>
      accounts.make_token({ ...grant, database: visit.database }, milliseconds),
    ),
    make_mailed_token: changing(
      (grant: Grant, milliseconds: number) =>
        accounts.make_mailed_token({ ...grant, database: visit.database }, milliseconds) ?? null,
    ),
    use_token: changing((kind, token) => accounts.use_token(kind, token)?.user_id ?? null),
    use_password_token: changing(() => {
      // `URL.parse` gives null for a missing or malformed address instead of throwing, so the
      // token ends up empty.
      const shown = URL.parse(page_url ?? '')?.searchParams.get('reset');
      const token = mobile_password_reset_token || shown || '';
      return accounts.use_token('new password', token)?.user_id ?? null;
    }),

    url,
    link(page, token) {
      // For "reset_pw" the address ends in "/reset_pw?reset=" and the token: `use_password_token`
      // looks for that same parameter in `page_url`.
      const name = page === 'reset_pw' ? 'reset' : 'token';
      // Who asks on a web page wants to come back there, and not to a phone.
      const pages = page_id && web_pages?.(page_id);
      const place = pages ? pages + visit.version_path : url();
      return `${place}/${page}?${name}=${token}`;
    },
    send: changing((mail: Mail) => void mails.push(mail)),
    delete_file: changing((file_url: string) => files.delete(file_url, visit.user_id)),
    // Not marked as a change, so registering a device alone does not cause steps to be written.
    register_device: (token, type) => void devices.set(token, type),
    address_near,

    plan: changing((planned: Planned[]) => appointments.make(planned, visit)),
    cancel_planned: changing((id: string) => appointments.cancel(id, visit.database)),
    set_recurring: changing(
      (event_id: string, thing_id: string | undefined, planned: Planned | null) =>
        appointments.set_recurring([event_id, thing_id], planned, visit),
    ),
    log: print_log,
  };
  return { host, updates };
}

/** Members are asked for by name. What they throw is told, not thrown, into the other world. */
export function wire_to(host: Partial<Host> | CallStorage): Wire {
  const members = host as unknown as Record<string, (...args: unknown[]) => unknown>;
  const failed = (error: unknown) => JSON.stringify({ error: error_record(error) });
  return {
    together: (fn) => ('together' in host && host.together ? host.together(fn) : fn()),
    ask(name, args) {
      try {
        // `JSON.stringify` would leave out an undefined value, hence the null, which an unknown
        // member gives as well. A promise would come out as {}, so whatever is asynchronous has to
        // go through `ask_slowly`.
        return JSON.stringify({ value: members[name]?.(...JSON.parse(args)) ?? null });
      } catch (error) {
        return failed(error);
      }
    },
    async ask_slowly(name, args) {
      try {
        // Awaited inside the `try`, so that a rejected promise is told as an error like a thrown
        // one.
        return JSON.stringify({ value: (await members[name]?.(...JSON.parse(args))) ?? null });
      } catch (error) {
        return failed(error);
      }
    },
  };
}
