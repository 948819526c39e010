import { randomBytes } from 'node:crypto';
import { NO_USER } from '../../../src/constants/db.ts';
import type { Accounts, Grant } from '../accounts/accounts.ts';
import { CODE_FIRST } from '../accounts/code_first.ts';
import type { Devices } from '../accounts/devices.ts';
import type { OneTimeCodes, RightCode, SecondFactors } from '../accounts/second_factors.ts';
import { type AskDatabase, OWES_CODE } from '../data/database.ts';
import { type Change, DiskFault, type Store, type Writer } from '../data/store.ts';
import type { Files } from '../files/files.ts';
import { print_log } from '../log.ts';
import type { Mail } from '../messages/mails.ts';
import type { Outbox } from '../messages/outbox.ts';
import type { PushText } from '../messages/pushes.ts';
import { reference } from '../references.ts';
import { error_record, Refusal } from '../refusal.ts';
import type {
  CallStorage,
  ChangedThing,
  Done,
  Host,
  Planned,
  Stop,
  Wire,
} from '../runtime/host.ts';
import { address_near, ask_maps } from '../services/places.ts';
import type { Became, Visit } from '../visit.ts';
import type { Appointments } from './appointments.ts';

export interface World {
  store: Store;
  ask: AskDatabase;
  accounts: Accounts;
  second_factors: SecondFactors;
  files: Files;
  devices: Devices;
  appointments: Appointments;
  outbox: Outbox;
  /** Where the server is: requests may name any host. */
  url: string;
  /** Where the web pages of the app are that has this one, if it is one. */
  web_pages?(page_id: string): string | undefined;
}

/** A step, with the user who has signed in or out meanwhile. */
export type Noted = Done & { became?: Became };

interface Run {
  /** Names the call in the store. */
  name: string;
  visit: Visit;
  mobile_password_reset_token?: string;
  page_id?: string;
  /** With the link's token, where a web page was opened by one. */
  page_url?: string;
  timezone_string?: string;
  languages?: string[];
  /** The number of the version by which it runs, if that needn't be the newest. */
  app_last_change?: string;
  /** The data triggers that have led to it. */
  because_of?: string[];
  /** Of an answer to a change. */
  changed_thing?: () => ChangedThing | undefined;
}

/**
 * What one call may do here. `updates` become the new versions of what it writes. `whole` gives what the
 * run has come to, if it could: where the disk has failed, the call has to come again, and goes on there.
 */
export function host_of(
  { name, visit, mobile_password_reset_token, page_id, page_url, ...run }: Run,
  world: World,
): { host: Host; updates: Record<string, number>; whole<T>(outcome: T): T } {
  const { store, ask, accounts, second_factors, files, devices, appointments } = world;
  const { outbox, url, web_pages } = world;
  const steps = store.kept<Noted>('step');
  const stops = store.kept<Stop & { user_id?: string }>('stop');
  const updates: Record<string, number> = {};
  /** Steps that have changed nothing are noted with the next that does. */
  const unnoted = new Map<string, Noted>();
  let has_changed = false;
  let fault: DiskFault | undefined;
  /** Who has begun the step: he may be somebody else at its end. */
  let { owes_code } = visit.signed();
  const changing = <Args extends unknown[], T>(fn: (...args: Args) => T) => {
    return (...args: Args): T => {
      has_changed = true;
      return fn(...args);
    };
  };

  function together<T>(fn: () => T): T {
    has_changed = false;
    owes_code = visit.signed().owes_code;
    try {
      return visit.attempt(() =>
        store.together(() => {
          const made = fn();
          if (!has_changed) return made;
          for (const [path, done] of unnoted) steps.put(`${name} ${path}`, done);
          store.when_it_stays(() => unnoted.clear());
          return made;
        }),
      );
    } catch (error) {
      if (error instanceof DiskFault) fault = error;
      throw error;
    }
  }

  const writer = (): Writer => ({
    user_id: visit.signed().user_id,
    timezone: run.timezone_string,
    language: run.languages?.[0],
    because_of: run.because_of,
  });
  const write = (changes: Change[]): void => {
    Object.assign(updates, store.write(changes, visit.database, writer()));
  };
  const planner = () => ({
    user_id: visit.signed().user_id,
    database: visit.database,
    version: run.app_last_change,
    because_of: run.because_of,
  });
  const naming = <T>(id: string, made: T): T =>
    JSON.parse(JSON.stringify(made).replaceAll(reference(OWES_CODE), reference(id)));
  const as_visitor = <T>(made: T): T => naming(NO_USER, made);
  /** What is made in the name of a user who owes his code is a visitor's until he has shown it. */
  function write_as_user(changes: Change[]): void {
    if (!owes_code) {
      write(changes);
      return;
    }
    if (changes.some(({ id }) => [owes_code, OWES_CODE].includes(id))) {
      throw new Refusal(401, 'Unauthorized', 'The user owes his code', CODE_FIRST);
    }
    write(as_visitor(changes));
    visit.note_unsigned(changes.flatMap(fields_naming_user));
  }
  function fields_naming_user({ id, type, changes }: Change): Change[] {
    const fields = Object.entries(changes ?? {}).filter(([, value]) =>
      JSON.stringify(value)?.includes(reference(OWES_CODE)),
    );
    return fields.length ? [{ id, type, changes: Object.fromEntries(fields) }] : [];
  }
  /** Whatever somebody has changed since stays as it is. */
  function sign(unsigned: Change[]): void {
    for (const { id, type, changes } of unsigned) {
      const { data } = store.thing(visit.database, id) ?? {};
      const fields = Object.entries(changes ?? {}).filter(
        ([name, value]) => JSON.stringify(data?.[name]) === JSON.stringify(as_visitor(value)),
      );
      if (!data || !fields.length) continue;
      write([{ id, type, changes: naming(own_id(), Object.fromEntries(fields)) }]);
    }
  }
  /** The user reads in his own thing that he has a second factor, and nothing else of it. */
  function tell_of_factor(id: string): void {
    const { authentication } = store.thing(visit.database, id)?.data ?? {};
    const changes = {
      authentication: { ...(authentication as object), '2fa': second_factors.told(id) },
    };
    write([{ id, type: 'user', changes }]);
  }

  const own_id = () => visit.user_id ?? '';
  /** Who asks on a web page wants to come back there, and not to a phone. */
  function home(): string {
    const pages = page_id && web_pages?.(page_id);
    return pages ? pages + visit.version_path : url;
  }

  const host: Host = {
    together,
    user_id: () => visit.signed().user_id ?? null,
    known_user: () => (visit.signed().owes_code ? OWES_CODE : null),
    is_latest: () => visit.is_latest(),
    ask_database: (command, body, sees_all) =>
      ask(command, body, {
        ...visit.signed(),
        database: visit.database,
        visit: visit.name,
        sees_all,
      }),
    write: changing(write_as_user),
    stage: (batch, type, things) =>
      store.stage(batch, type, visit.signed().owes_code ? as_visitor(things) : things),
    drop_staged: store.drop_staged,
    take_staged: changing((batch: string) => {
      Object.assign(updates, store.take_staged(batch, visit.database, writer()));
    }),

    done() {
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
      const shown = URL.parse(page_url ?? '')?.searchParams.get('reset');
      const token = mobile_password_reset_token || shown || '';
      return accounts.use_token('new password', token)?.user_id ?? null;
    }),

    uses_second_factor: () => second_factors.is_on(own_id()),
    begin_second_factor: changing((issuer: string, label: string) =>
      second_factors.begin(own_id(), issuer, label),
    ),
    check_code: async (code) => (await second_factors.check(own_id(), code, visit.from)) ?? null,
    use_code: changing((code: RightCode, spares: boolean) => {
      const id = own_id();
      if (!second_factors.use(id, code)) return false;
      if ('hash' in code) tell_of_factor(id);
      sign(visit.note_code(spares ? second_factors.spare(id) : undefined));
      return true;
    }),
    turn_second_factor: changing((is_on: boolean) => {
      const id = own_id();
      if (is_on) second_factors.turn_on(id);
      else second_factors.drop(id);
      tell_of_factor(id);
    }),
    one_time_codes: second_factors.one_time_codes,
    keep_codes: changing((codes: OneTimeCodes) => {
      const id = own_id();
      second_factors.keep_codes(id, codes);
      tell_of_factor(id);
    }),

    url: () => url,
    home,
    link: (page, token) => `${home()}/${page}?${page === 'reset_pw' ? 'reset' : 'token'}=${token}`,
    send: changing((mail: Mail) => outbox.mail(mail)),
    push: changing((ids: string[], text: PushText) => {
      const found = ids.flatMap((id) => devices.find(id, visit.database) ?? []);
      for (const device of found) outbox.push({ device, ...text });
    }),
    read_file: (file_url) => files.read(file_url, visit.signed().user_id),
    delete_file: changing((file_url: string) => files.delete(file_url, visit.signed().user_id)),
    register_device: changing((token: string, type: string) =>
      devices.note({ token, type }, visit),
    ),
    address_near,
    ask_maps,

    changed_thing: () => run.changed_thing?.() ?? null,
    plan: changing((planned: Planned[]) => appointments.make(planned, planner())),
    cancel_planned: changing((id: string) => appointments.cancel(id, visit.database)),
    set_recurring: changing(
      (event_id: string, thing_id: string | undefined, planned: Planned | null) =>
        appointments.set_recurring([event_id, thing_id], planned, planner()),
    ),
    log: print_log,
  };
  function whole<T>(outcome: T): T {
    if (fault) throw fault;
    return outcome;
  }
  return { host, updates, whole };
}

/** Members are asked for by name. What they throw is told, not thrown, into the other world. */
export function wire_to(host: Partial<Host> | CallStorage): Wire {
  const members = host as unknown as Record<string, (...args: unknown[]) => unknown>;
  const failed = (error: unknown) => JSON.stringify({ error: error_record(error) });
  return {
    together: (fn) => ('together' in host && host.together ? host.together(fn) : fn()),
    ask(name, args) {
      try {
        return JSON.stringify({ value: members[name]?.(...JSON.parse(args)) ?? null });
      } catch (error) {
        return failed(error);
      }
    },
    async ask_slowly(name, args) {
      try {
        return JSON.stringify({ value: (await members[name]?.(...JSON.parse(args))) ?? null });
      } catch (error) {
        return failed(error);
      }
    },
  };
}
