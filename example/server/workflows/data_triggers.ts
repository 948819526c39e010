import { isDeepStrictEqual } from 'node:util';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Definition } from '../../app/ship.ts';
import { records_in } from '../../app/stored_forms.ts';
import type { Fields, Follower, Written } from '../data/store.ts';
import type { ChangedThing } from '../runtime/host.ts';
import type { Appointments } from './appointments.ts';

interface World {
  appointments: Appointments;
  /** As its authors have left the app that has those data. */
  served: (database: string) => Definition;
}

const by_app = new WeakMap<Definition, Map<string, string[]>>();

/** The backend workflows that answer changes, by the type of the things. */
const triggers_of = (app: Definition): Map<string, string[]> =>
  get_or_make(by_app, app, () => {
    const triggers = new Map<string, string[]>();
    for (const [, { id, type, properties }] of records_in(app.api)) {
      if (type !== 'DatabaseTriggerEvent' || !id) continue;
      get_or_make(triggers, String(properties?.data_trigger_type), () => []).push(id);
    }
    return triggers;
  });

/**
 * Whatever is written to things may start backend workflows. These are planned together with the change,
 * so each change is answered once, also when the server is killed then.
 *
 * A workflow sees its thing as that change has left it, with what earlier answers have made of it since:
 * two quick changes are two changes. No trigger answers what it has led to itself, also by a workflow that
 * it has planned, unless that was for later.
 */
export function data_triggers({ appointments, served }: World): Follower {
  const queue_of = (database: string, id: string) => `changed ${database} ${id}`;

  function note_answer({ database, before, after }: Written): void {
    const fields = changed_fields(before?.data, after.data);
    appointments.revise(queue_of(database, after.id), (appointment) => {
      const { changed } = appointment;
      if (!changed) return appointment;
      const now = fields && changed.now && { ...changed.now, ...fields };
      return { ...appointment, changed: { ...changed, now } };
    });
  }

  return {
    follows: (type, database) => triggers_of(served(database)).has(type),
    follow(written, { user_id, timezone = 'UTC', language, because_of = [] }) {
      const [first] = written;
      if (!first) return;
      const { database } = first;
      if (because_of.length) written.forEach(note_answer);
      const answers = written.flatMap(({ before, after }) => {
        const { id, type, data } = after;
        const changed: ChangedThing = { id, type, before: before?.data ?? null, now: data };
        const events = triggers_of(served(database)).get(type) ?? [];
        return events
          .filter((event_id) => !because_of.includes(event_id))
          .map((event_id) => ({
            event_id,
            parameters: {},
            time_zone: timezone,
            language,
            changed,
            queue: queue_of(database, id),
            because_of: [...because_of, event_id],
          }));
      });
      if (answers.length) appointments.answer(answers, { user_id, database });
    },
  };
}

/** Null for a thing that is gone. */
function changed_fields(before: Fields | null | undefined, after: Fields | null): Fields | null {
  if (!after) return null;
  const changed = Object.entries(after).filter(
    ([name, value]) => !isDeepStrictEqual(value, before?.[name]),
  );
  return Object.fromEntries(changed);
}
