/*
 * Plays random games and compares a database that has lived through many changes with one filled
 * afresh. Each seed gives some jobs and six questions; after each of 25 moves most questions are
 * put to both databases, and the answers must be equal. All of it works on the module's `db`,
 * which `answer_anew` swaps for a moment, so questions look it up when asked. Timers are fake and
 * move only when the code advances them.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { NotReadyError } from '@/u/shared/errors';
import { make_dice } from '../../test/dice';
import { add_thing_types, MemoryDB } from '../../test/memory_db';
import { open_world } from '../../test/world';
import { drop_doubtful_results } from './results/result_cache';
import type { SearchConstraint } from './search_constraints';
import type { ListWrapper } from './values/ListWrapper';

/*
 * A phone edits jobs while the server saves or refuses that, others change them too, and the connection
 * comes and goes. Whatever is answered meanwhile has to be what a phone would find that starts anew and
 * whose server knows it all. GAMES=1000 plays more games, SEED=17 a single one.
 */

const GAMES = Number(process.env.GAMES ?? 40);
/**
 * The first seed of the run: from 17, the usual 40 games take the seeds 17 to 56, and GAMES=1
 * plays 17 alone.
 */
const FIRST = Number(process.env.SEED ?? 1);
const JOB = 'custom.job';
type Dice = ReturnType<typeof make_dice>;
type Things = Record<string, AuthorValue>;

/**
 * The lib reaches it through a function, so replacing it here replaces it there too.
 */
let db: MemoryDB;
/** Numbers that are asked for once all is saved. */
let waiting: Array<() => void> = [];

beforeAll(() => {
  vi.useFakeTimers();
  add_thing_types({ job: { worker: 'text', hours: 'number', state: 'text' } });
  const wait_for_server = (callback: () => void) => callback();
  // Held back until `save` calls it, whereas `wait_for_server` goes on at once.
  const wait_for_saved = (callback: () => void) => waiting.push(callback);
  open_world({
    lib: {
      db_instance: () => db,
      current_timezone: () => 'Europe/Paris',
      current_user: () => ({ _id: () => 'ida' }),
      workflow: { wait_for_server, wait_for_saved },
    },
  });
  // Vitest calls the function that `beforeAll` returns when the tests are over.
  return () => vi.useRealTimers();
});

/**
 * Few values, so that equal ones, names differing only in case, empty ones and nulls meet often.
 */
const new_job = (dice: Dice): Things => ({
  worker: dice.one_of(['Ann', 'ann', 'Éva', '', null]),
  hours: dice.one_of([0, 1, 4.5, 7, 12, null]),
  state: dice.one_of(['open', 'done']),
});

/** A list, or what its author asks of it. */
function make_question(dice: Dice): () => unknown {
  // Each field of a made-up job becomes a constraint with a chance of 0.35, so about one on
  // average and sometimes none. Null hours turn into 0, so "greater than" always gets a number.
  const constraints: SearchConstraint[] = Object.entries(new_job(dice))
    .filter(() => dice.happens(0.35))
    .map(([key, value]) => ({
      key,
      constraint_type: key === 'hours' ? 'greater than' : 'equals',
      value: key === 'hours' ? Number(value) : value,
    }));
  const sorts = [{ sort_field: dice.one_of(['hours', 'worker']), descending: dice.happens(0.5) }];
  // By the rule of `make_buckets`, 4.5 hours fall into bucket 0, 7 into 5 and 12 into 10.
  const by_hours = { message: 'hours', fn: 'bucket', start: 0, interval: 5 };
  const groups = {
    groupings: dice.one_of([[{ message: 'worker' }], [{ message: 'state' }], [by_hours]]),
    aggregations: dice.one_of([[], [{ fn: 'count' }, { fn: 'sum', message: 'hours' }]]),
  };
  // A game has at most 30 jobs at first and 25 created later, so 1000 asks for all of them.
  const n = dice.one_of([2, 5, 1000]);
  const ask = dice.one_of<(list: ListWrapper) => unknown>([
    (list) => list.get_children(0, n).map((job) => job._id()),
    (list) => list.length(),
    (list) => list.length_greater_than(2),
    (list) =>
      list
        .group_by(groups)
        .get_children(0, n)
        .map((row) => row.data),
  ]);
  // The dice are cast once, when the question is made; asking again repeats the very same
  // question.
  return () => ask(db.find(JOB, constraints, sorts));
}

const by_id = (things: Things): Things =>
  Object.fromEntries(Object.entries(things).sort(([a], [b]) => (a < b ? -1 : 1)));

/** What the phone shows, where all is known that is saved, and that is not. */
function all_things(): Things {
  const saved = [...db.things].map(([id, { data }]) => [id, data]);
  // Placed after the saved ones, so that for the same id the local state wins.
  const edited = [...db.local_changes].map((id) => [id, db._local(id).raw]);
  return by_id(Object.fromEntries([...saved, ...edited]));
}

function answer_anew(question: () => unknown): unknown {
  const own = db;
  // Collected before the swap, since `all_things` reads `db` itself.
  const things = all_things();
  db = new MemoryDB();
  db.add(JOB, things);
  const answer = question();
  db = own;
  return answer;
}

const load = (ids: string[]) => {
  // Announces the versions first, with 0 for a thing that isn't saved, and then reloads each
  // thing.
  db.ensure_object_updates(
    Object.fromEntries(ids.map((id) => [id, db.things.get(id)?.version ?? 0])),
  );
  for (const id of ids) db._reload(id);
  vi.advanceTimersByTime(1100);
};

function save(): void {
  // A copy, so that the list holds even if the set changes while things are saved and loaded.
  const ids = [...db.local_changes];
  for (const id of ids) db.add(JOB, { [id]: db._local(id).raw });
  const things = [...db.things].sort(([a], [b]) => (a < b ? -1 : 1));
  // A Map keeps the place of a key that is set again, so it is emptied to get the order of ids, in
  // which `answer_anew` fills its database too.
  db.things.clear();
  for (const [id, thing] of things) db.things.set(id, thing);
  load(ids);
  // Emptied before anything is called: whoever asks to wait again during the loop waits for the
  // next save.
  for (const ask of waiting.splice(0)) ask();
  drop_doubtful_results(db);
}

function move(dice: Dice, count: number): void {
  const id = dice.one_of(Object.keys(all_things()));
  const { raw } = db._locals.get(id) ?? {};
  // Only the chosen move runs. Those that need `raw` do nothing without it. New ids have three
  // digits, "new 100" to "new 124", so that sorting them as text keeps their order.
  const moves: Array<() => void> = [
    () => db.create(JOB, new_job(dice), `new ${count + 100}`),
    () => raw && db.get(id).child('worker').set(new_job(dice).worker),
    () => raw && db.get(id).child('hours').set(new_job(dice).hours),
    () => raw && db.get(id).delete(),
    save,
    () => db.local_changes.has(id) && db.undo_edits(id),
    () => {
      // A change by somebody else, made only to a thing that has no unsaved edits here.
      if (!raw || db.local_changes.has(id)) return;
      db.add(JOB, { [id]: new_job(dice) });
      load([id]);
    },
  ];
  dice.one_of(moves)();
  vi.advanceTimersByTime(1100);
}

test('whatever is changed, and wherever, each answer is what a new start would give', () => {
  for (let seed = FIRST; seed < FIRST + GAMES; seed++) {
    const dice = make_dice(seed);
    db = new MemoryDB();
    waiting = [];
    const jobs = Array.from({ length: dice.one_of([1, 8, 30]) }, (_, at) => [
      `job ${at + 100}`,
      new_job(dice),
    ]);
    db.add(JOB, Object.fromEntries(jobs));
    // Made before the first move, so that the same questions come back after each change and meet
    // what earlier answers left in the cache.
    const questions = Array.from({ length: 6 }, () => make_question(dice));
    for (let count = 0; count < 25; count++) {
      move(dice, count);
      for (const [at, question] of questions.entries()) {
        // A question left out now and then has to catch up with several moves at once.
        if (dice.happens(0.3)) continue;
        let answer: unknown;
        try {
          answer = question();
        } catch (error) {
          // A number waits until the server knows what was changed here.
          if (error instanceof NotReadyError && db.local_changes.size) continue;
          throw error;
        }
        // Looked up after the question, which may itself fill the cache. One doubtful entry is
        // enough to skip the comparison, whichever question it belongs to.
        const is_doubtful = [...db.result_cache.values()].some((entry) => entry.is_doubtful);
        if (is_doubtful) continue;
        expect(answer, `seed ${seed}, move ${count}, question ${at}`).toEqual(
          answer_anew(question),
        );
      }
    }
  }
});
