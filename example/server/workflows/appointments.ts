import { randomInt } from 'node:crypto';
import { MINUTE_MS } from '../../../src/constants/time.ts';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Store } from '../data/store.ts';
import type { Planned } from '../runtime/host.ts';

/** A workflow that the server starts by itself, for whoever has planned it. */
export interface Appointment extends Planned {
  user_id?: string;
  database: string;
  /** The number of the app's version by which it was planned. */
  version?: string;
  /** Its own. Of those that are due at once the one with the lowest comes first. */
  number: number;
  /** What stands in one queue runs one after the other. Other queues don't wait for it. */
  queue: string;
  /** The data triggers that have led to it; of an answer to a change, its own is the last. */
  because_of?: string[];
}

type Answer = Omit<Planned, 'due'> & Pick<Appointment, 'queue' | 'because_of'>;

type Place = Pick<Appointment, 'due' | 'number'> & { id: string };
type Planner = Pick<Appointment, 'user_id' | 'database' | 'version' | 'because_of'>;

export type Appointments = ReturnType<typeof appointments>;

/** So many digits nobody guesses: whoever knows an id may cancel what it stands for. */
const new_id = (): string => String(randomInt(1e14, 2.8e14));

/** Where it stands once its own place is another's. */
const begun = ({ number }: Appointment): string => `begun ${number}`;

const is_before = (one: Omit<Place, 'id'>, other: Omit<Place, 'id'>): boolean =>
  one.due === other.due ? one.number < other.number : one.due < other.due;

/** What the server has to start by itself, and when. It stands in the store. */
export function appointments(store: Store) {
  const kept = store.kept<Appointment>('appointment');
  /** Whose queue was served last, stands last. */
  const queues = new Map<string, Place[]>();
  const listeners: Array<() => void> = [];
  /** The numbers of those whose run has begun. */
  const running = new Set<number>();
  let last_number = 0;

  function enter(id: string, { due, number, queue }: Appointment): void {
    const places = get_or_make(queues, queue, () => []);
    let at = places.length;
    while (at > 0 && is_before({ due, number }, places[at - 1] as Place)) at--;
    places.splice(at, 0, { id, due, number });
  }
  function leave({ number, queue }: Appointment): void {
    const places = queues.get(queue) ?? [];
    const at = places.findIndex((place) => place.number === number);
    if (at >= 0) places.splice(at, 1);
    if (!places.length) queues.delete(queue);
  }

  /** Null takes the appointment away. A run that has begun comes to its end, also after a restart. */
  function put(id: string, appointment: Appointment | null): void {
    const before = kept.get(id);
    if (before && running.has(before.number)) {
      kept.put(begun(before), { ...before, recurs: undefined });
    }
    if (appointment) kept.put(id, appointment);
    else kept.drop(id);
    store.when_it_stays(() => {
      if (before) leave(before);
      if (appointment) enter(id, appointment);
    });
  }
  const tell = () =>
    store.when_it_stays(() => {
      for (const listener of listeners) listener();
    });

  const known = kept.under('').sort(([, one], [, other]) => (is_before(one, other) ? -1 : 1));
  for (const [id, appointment] of known) {
    enter(id, appointment);
    last_number = Math.max(last_number, appointment.number);
  }

  function made_by(planner: Planner, planned: Planned, queue: string): Appointment {
    // No other has had it, also before a restart.
    last_number = Math.max(last_number + 1, Date.now() * 1000);
    // What is meant for later begins anew: an order may lead to that of next month.
    const is_later = planned.due > Date.now() + MINUTE_MS;
    const because_of = is_later ? undefined : planner.because_of;
    return { ...planner, because_of, ...planned, queue, number: last_number };
  }
  /** Unless its own workflow has cancelled it, or planned it anew. */
  function change(id: string, { number }: Appointment, changes: Partial<Appointment> | null): void {
    running.delete(number);
    const appointment = kept.get(id);
    if (appointment?.number === number) put(id, changes && { ...appointment, ...changes });
  }

  return {
    make(planned: Planned[], planner: Planner): string[] {
      const ids = planned.map(new_id);
      // Who has a long list worked through does not wait for it with all else.
      const [first = ''] = ids;
      const queue = ids.length > 1 ? first : (planner.user_id ?? first);
      for (const [at, one] of planned.entries()) {
        put(ids[at] as string, made_by(planner, one, queue));
      }
      tell();
      return ids;
    },
    /** What something that has just happened is answered with: in its turn, whatever the clock says. */
    answer(answers: Answer[], planner: Planner): string[] {
      const ids = answers.map(new_id);
      for (const [at, { queue, because_of, ...one }] of answers.entries()) {
        put(ids[at] as string, made_by({ ...planner, because_of }, { ...one, due: 0 }, queue));
      }
      tell();
      return ids;
    },
    /** Changes what stands in the queue, and what runs of it. */
    revise(queue: string, revised: (appointment: Appointment) => Appointment): void {
      for (const { id } of queues.get(queue) ?? []) {
        const appointment = kept.get(id);
        if (appointment) kept.put(id, revised(appointment));
      }
    },
    get: (id: string): Appointment | undefined => kept.get(id),
    cancel(id: string, database: string): void {
      if (kept.get(id)?.database === database) put(id, null);
    },
    /** An event has one for each thing. */
    set_recurring(
      subject: Array<string | undefined>,
      planned: Planned | null,
      planner: Planner,
    ): void {
      const id = ['recurring', planner.database, ...subject].join(' ');
      // It ends for all when its author deletes the workflow.
      const by_newest = { ...planner, version: undefined };
      put(id, planned && made_by(by_newest, planned, planner.user_id ?? id));
      tell();
    },

    /** Of a queue that nobody works on, what is due first. */
    next(busy: ReadonlySet<string>, now: number): [id: string, Appointment] | undefined {
      for (const [queue, places] of queues) {
        const [first] = places;
        if (!first || first.due > now || busy.has(queue)) continue;
        queues.delete(queue);
        queues.set(queue, places);
        running.add(first.number);
        return [first.id, kept.get(first.id) as Appointment];
      }
      return undefined;
    },
    /** When the next one is due that nobody works on. */
    next_due(busy: ReadonlySet<string>): number {
      const now = Date.now();
      let next = Number.POSITIVE_INFINITY;
      for (const [queue, [first]] of queues) {
        if (first && !busy.has(queue)) next = Math.min(next, first.due);
        // There may be thousands of queues.
        if (next <= now) break;
      }
      return next;
    },
    /** It has run, and does so again at that time. */
    end(id: string, appointment: Appointment, next_due: number | null): void {
      change(id, appointment, next_due === null ? null : { due: next_due, because_of: undefined });
      kept.drop(begun(appointment));
    },
    /** Its run goes on later. */
    put_off(id: string, appointment: Appointment, milliseconds: number): void {
      const changes = { due: Date.now() + milliseconds };
      for (const place of [id, begun(appointment)]) change(place, appointment, changes);
    },
    on_change: (listener: () => void) => void listeners.push(listener),
  };
}
