import { randomInt, randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { MINUTE_MS, SECOND_MS } from '../../../src/constants/time.ts';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { print_log } from '../log.ts';
import { Refusal } from '../refusal.ts';
import type { AppRuntime, Call, PlannedOutcome } from '../runtime/host.ts';
import { Visit } from '../visit.ts';
import type { Appointment } from './appointments.ts';
import { type World as Hosts, host_of, wire_to } from './workflow_host.ts';

interface World extends Hosts {
  sessions: Sessions;
  /** Of the app as its authors have left it, unless only the version has the workflow by which it was planned. */
  runtime: (database: string, planned: Appointment) => Promise<AppRuntime>;
  /** Where that version has its web pages, if it has any. */
  web_home?(database: string): string | undefined;
}

/** Queues that are worked on at once. */
const SIDE_BY_SIDE = 10;
/** Whoever works for so long waits for an outside service, and holds up his own queue alone. */
const LONGEST_WORK = SECOND_MS;
const LONGEST_TIMER = 2 ** 31 - 1;
/** Until what has failed is tried again: the app's author may be in the midst of an edit. */
const NEXT_TRY = MINUTE_MS;

/** Starts the backend workflows whose time has come. What came due while nobody was there, it starts first. */
export function planned_runs(world: World) {
  const { store, appointments, sessions } = world;
  const steps = store.kept('step');
  const busy = new Set<string>();
  /** By the appointment's id: who wants to know what has come of it. */
  const waiting = new Map<string, PromiseWithResolvers<PlannedOutcome>>();
  const works = new Set<Promise<void>>();
  let working = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let is_open = false;

  function look(): void {
    while (is_open && working < SIDE_BY_SIDE) {
      const next = appointments.next(busy, Date.now());
      if (!next) break;
      const work = work_on(...next).finally(() => works.delete(work));
      works.add(work);
      working++;
      void Promise.race([work, pause(LONGEST_WORK, undefined, { ref: false })]).then(() => {
        working--;
        wait();
      });
    }
    wait();
  }
  /** Also for whoever else wants something of the server. */
  function wait(): void {
    const due = working < SIDE_BY_SIDE ? appointments.next_due(busy) : Number.POSITIVE_INFINITY;
    if (!is_open || due === Number.POSITIVE_INFINITY) return;
    clearTimeout(timer);
    timer = setTimeout(look, Math.min(Math.max(0, due - Date.now()), LONGEST_TIMER));
  }

  async function work_on(id: string, appointment: Appointment): Promise<void> {
    const { queue, database } = appointment;
    busy.add(queue);
    try {
      await run(await world.runtime(database, appointment), id, appointment);
    } catch (error) {
      // A server that has ended does the rest when it is back.
      if (!is_open) return;
      print_log('error', 'A planned workflow can not run', error);
      if (!put_off(id, appointment)) await pause(NEXT_TRY, undefined, { ref: false });
    }
    busy.delete(queue);
    wait();
  }
  /** On a full disk nothing can be noted: then the whole queue has to wait. */
  function put_off(id: string, appointment: Appointment): boolean {
    try {
      appointments.put_off(id, appointment, NEXT_TRY);
      return true;
    } catch {
      return false;
    }
  }

  async function run(app: AppRuntime, id: string, appointment: Appointment): Promise<void> {
    const { user_id = '', database, recurs } = appointment;
    const is_there = (thing_id: string) => !!store.thing(database, thing_id)?.data;
    // The same when the server was killed in its middle.
    const name = `planned ${appointment.number}`;
    const has_begun = steps.under(`${name} `).length > 0;
    if (!has_begun && recurs?.thing_id && !is_there(recurs.thing_id)) {
      appointments.end(id, appointment, null);
      return;
    }
    const place = database === 'live' ? '/' : `/version-${database}/`;
    // Nobody has a page open, but mails have links to the app's own.
    const page_url = new URL(place, world.web_home?.(database) ?? world.url).href;
    const visit = new Visit(new Request(page_url), sessions);
    // Whoever is gone has left it to nobody.
    visit.user_id = is_there(user_id) ? user_id : undefined;
    const { time_zone, language, because_of } = appointment;
    const { host, whole } = host_of(
      {
        name,
        visit,
        timezone_string: time_zone,
        languages: language ? [language] : [],
        because_of,
        app_last_change: appointment.version,
        changed_thing: () => (appointments.get(id) ?? appointment).changed,
      },
      world,
    );
    const outcome: PlannedOutcome = JSON.parse(
      whole(
        await app.run_planned(
          store.with_files(JSON.stringify(call_of(appointment, page_url))),
          wire_to(host),
          recurs,
        ),
      ),
    );
    store.together(() => {
      for (const [key] of steps.under(`${name} `)) steps.drop(key);
      appointments.end(id, appointment, outcome.again);
    });
    waiting.get(id)?.resolve(outcome);
    waiting.delete(id);
  }

  appointments.on_change(wait);
  return {
    outcome_of: (id: string): Promise<PlannedOutcome> =>
      get_or_make(waiting, id, () => Promise.withResolvers<PlannedOutcome>()).promise,
    start(): void {
      is_open = true;
      wait();
    },
    /** What runs already may come to its end. All else is done when the server is back. */
    async stop(): Promise<void> {
      is_open = false;
      clearTimeout(timer);
      await Promise.all(works);
      for (const { reject } of waiting.values()) {
        reject(new Refusal(503, 'UnexpectedError', 'The server ends before the workflow runs'));
      }
    },
  };
}

function call_of(appointment: Appointment, page_url: string): Call {
  const { event_id, parameters, time_zone, language, by_administrator, depth } = appointment;
  const [run_id, now] = [randomUUID(), Date.now()];
  return {
    item_id: event_id,
    run_id,
    server_call_id: run_id,
    timezone_string: time_zone,
    page_url,
    ...(language && { languages: [language] }),
    client_state: { values: {}, element_state: {}, other_data: {} },
    uid_generator: { timestamp: now, seed: randomInt(2 ** 32) },
    random_seed: randomInt(2 ** 48 - 1),
    current_date_time: now,
    current_wf_params: parameters,
    by_administrator,
    depth,
  };
}
