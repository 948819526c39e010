/*
 * Plays random games on one list, with a ClientDB on the phone's side and a MemoryDB as the
 * server, joined by a SlowRoad that holds back what is sent. Each game is drawn from its seed, so
 * a failure can be played again by its number. Rows are changed for 60 turns, then messages only
 * arrive until the list should equal the server's. A second test follows one fixed course, to tell
 * what a view shows from what an action waits for. `server`, `db` and the count of open calls are
 * shared, so `open` has to come before all else in a game.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { autorun, run_once, run_scheduled, Watcher } from '@/u/shared/async/autorun';
import { make_dice } from '../../../test/dice';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { SlowRoad } from '../../../test/slow_road';
import { open_world } from '../../../test/world';
import { ClientDB } from '../client_db';
import { undo_change } from '../things/thing_cache';

/*
 * Somebody adds, changes and deletes rows of a list while others do, too, and a slow server answers in any
 * order. What he does has to show at once, no row twice, and in the end all that the server has.
 * GAMES=50000 plays more games, SEED=1001 others.
 */

const GAMES = Number(process.env.GAMES ?? 500);
const FIRST = Number(process.env.SEED ?? 1);
/** What they show comes once in some hundred games. */
const RARE = [1181, 3190, 4108, 5173];
const JOB = 'custom.job';
const TURNS = 60;
/** A list for which something is on its way by then is asked for without end. */
const MOST_TURNS = 600;
/** As a phone reads a list, and as the pages of a table do. */
const WINDOWS: Array<Array<[from: number, n: number]>> = [
  [[0, 60]],
  [
    [0, 6],
    [6, 6],
    [12, 48],
  ],
];

let server: MemoryDB;
let db: PhoneDB;
let open_calls = 0;
/**
 * Callbacks held back until no save is open; `wait_for_server` below fills it and the last answer
 * empties it.
 */
let when_answered: Array<() => void> = [];

/** What is saved arrives in its own order. */
class PhoneDB extends ClientDB {
  readonly road = new SlowRoad(this, () => open_calls > 0);
  private readonly to_save: Array<() => void> = [];
  override watch_topic = () => () => {};

  override elasticsearch(...[command, body, callback]: Parameters<ClientDB['elasticsearch']>) {
    if (command === 'bulk_watch') return;
    this.road.carry((...arrived) => server.elasticsearch(...arrived), command, body, callback);
  }
  override notify_maybe_invalid(): void {
    this.road.search_again();
  }

  /** Somebody else may have deleted the thing meanwhile. */
  save(id: string, data: object | null): void {
    // The same function object has to be added and later deleted, since the set knows it by
    // identity.
    const things = () => [id];
    this.unanswered_changes.add(things);
    open_calls++;
    this.to_save.push(() => {
      const known = server.things.get(id);
      // An id that the server has never had is a new row and is saved; one that it knows without
      // data was deleted by others, and the save is refused.
      const is_saved = !known || !!known.data;
      if (is_saved) server.add(JOB, { [id]: data });
      const { version } = server.things.get(id) ?? {};
      // The answer travels separately from the save, so the server may have the change long before
      // the phone knows it.
      this.road.on_the_way.push(() => {
        this.unanswered_changes.delete(things);
        if (is_saved) this.ensure_object_updates({ [id]: version as number });
        else if (this.local_changes.has(id)) {
          // After a refusal the phone's own version must go, or the row would stay in his list for
          // good; loading then fetches what the server has.
          undo_change(this, id);
          this._ensure_loading(id);
        }
        open_calls--;
        // `splice(0)` empties the list before the callbacks run, so one that has to wait again is
        // kept for the next time.
        if (!open_calls) for (const go_on of when_answered.splice(0)) go_on();
      });
    });
    // What arrives takes the oldest save, not its own: if the second message overtakes the first,
    // it still carries out the first save.
    this.road.on_the_way.push(() => this.to_save.shift()?.());
  }
}

beforeAll(() => {
  vi.useFakeTimers();
  add_thing_types({ job: { hours: 'number' } });
  open_world({
    lib: {
      // Asked for at each call, because every game puts a new database in `db`.
      db_instance: () => db,
      current_user: () => ({ _id: () => 'ida' }),
      location: { is_online: () => true, once_online: (callback: () => void) => callback() },
      workflow: {
        wait_for_server: (callback: () => void) =>
          open_calls ? void when_answered.push(callback) : callback(),
      },
    },
  });
  // Vitest runs the function that `beforeAll` returns once the tests are over.
  return () => void vi.useRealTimers();
});

function arrive(dice: ReturnType<typeof make_dice>): void {
  db.road.arrive(dice);
  run_scheduled();
}
function open(): void {
  server = new MemoryDB();
  db = new PhoneDB(undefined, 'test-app', 'test', true);
  open_calls = 0;
  when_answered = [];
}
const there = () =>
  [...server.things].flatMap(([id, { data }]) => (data ? [{ id, hours: data.hours }] : []));

/** Gives what was wrong, if anything. */
function play(seed: number): string | undefined {
  open();
  const dice = make_dice(seed);
  // A list of its own: what one game finds out about the server's order is no concern of the next.
  const constraints = [{ key: 'hours', constraint_type: 'greater than', value: -seed }];
  const jobs = db.find(JOB, constraints, [{ sort_field: 'hours', descending: false }]);
  // Goes up with each call of `new_hours` and also numbers the new ids. As a fraction it keeps the
  // hours apart: 17 drawn at counts 5 and 6 gives 17.005 and 17.006, so the order by hours has no
  // ties.
  let count = 0;
  // No two are equal.
  const new_hours = () => dice.below(240) + ++count / 1000;
  const add = () => server.add(JOB, { [`job ${count}`]: { hours: new_hours() } });
  for (let left = dice.one_of([4, 12, 24]); left > 0; left--) add();

  const windows = dice.one_of(WINDOWS);
  const drawn: string[][] = windows.map(() => []);
  const readers = windows.map(([from, n], at) =>
    autorun(() => {
      // While `get_children` has to wait it throws, and the rows drawn before stay, as they would
      // on a screen.
      drawn[at] = jobs.get_children(from, n).map((job) => job._id());
    }),
  );
  const rows = () => drawn.flat();
  const is_whole = windows.length === 1;
  let wrong: string | undefined;
  const check = (is_right: boolean, what: string) => {
    // Keeps the first fault only, with the rows as they were then; later ones often follow from
    // it.
    if (!is_right) wrong ??= `game ${seed}: ${what} in ${rows()}`;
  };

  const others_act = () => {
    const all = there();
    // With fewer than two rows left others only add, so that the list doesn't run empty by their
    // doing.
    const is_new = all.length < 2 || dice.happens(0.4);
    const id = is_new ? `job ${count}` : dice.one_of(all).id;
    server.add(JOB, { [id]: is_new || dice.happens(0.5) ? { hours: new_hours() } : null });
    db.road.tell(server, id);
  };
  const act = () => {
    const shown = rows();
    // The new id is one candidate among the rows shown, so an empty list always gets a new row.
    const id = dice.one_of([`mine ${count}`, ...shown]);
    const is_new = !shown.includes(id);
    // It is about to disappear.
    if (!is_new && !db._local(id).raw) return;
    const is_deleted = !is_new && dice.happens(0.5);
    const hours = new_hours();
    if (is_deleted) db.get(id).delete();
    else if (is_new) db.create(JOB, { hours }, id);
    else db.get(id).child('hours').set(hours);
    db.save(id, is_deleted ? null : { hours });
    run_scheduled();
    // Checked before anything else arrives: the row must be there after adding or changing, and
    // gone after deleting. With several windows it may rightly have moved to a page that still
    // waits, and before the first rows are drawn there is nothing to judge by.
    if (is_whole && shown.length) check(rows().includes(id) !== is_deleted, `his ${id}`);
  };
  for (let turn = 0; turn < MOST_TURNS; turn++) {
    // Others act in a tenth of the first 60 turns, he in 12% of the rest, about 10.8% of all. The
    // 540 turns after that only deliver.
    if (turn < TURNS && dice.happens(0.1)) others_act();
    else if (turn < TURNS && dice.happens(0.12)) act();
    else arrive(dice);
    if (is_whole) check(new Set(rows()).size === rows().length, 'a row twice');
  }
  check(!db.road.on_the_way.length, 'no end');
  const right = there().sort((one, other) => one.hours - other.hours);
  // Compares ids and order at once; windows lie end to end, so their rows joined make up the first
  // 60 of the list.
  check(String(rows()) === String(right.map(({ id }) => id)), 'not what the server has');
  for (const reader of readers) reader.destroy();
  return wrong;
}

test('what somebody does in a list shows at once, and in the end all that the server has', () => {
  const seeds = Array.from({ length: GAMES }, (_, game) => FIRST + game);
  for (const seed of [...RARE, ...seeds]) {
    expect(play(seed)).toBeUndefined();
    // Timers left by one game must not go off in the next, which has another database.
    vi.clearAllTimers();
  }
});

test('who acts by a list waits for its new rows, and nobody is shown what another one was sent', async () => {
  open();
  const dice = make_dice(1);
  const arrive_all = () => {
    // What arrives may send something new, hence a loop until nothing is left.
    while (db.road.on_the_way.length) arrive(dice);
  };
  server.add(JOB, { old: { hours: 1 } });
  const jobs = db.find(JOB, []);
  const ids = () => jobs.all().map((job) => job._id());
  const seen: string[][] = [];
  const reader = autorun(() => void seen.push(ids()));
  const first = Watcher(() => jobs.get_children(0, 1)[0]?._id());
  const group = autorun(() => void first.get());
  arrive_all();
  const search_again = () => {
    for (const key of db.result_cache.keys()) db.invalidate_plan(key);
    run_scheduled();
  };
  // With every plan invalid and no answer delivered, the list is waiting when `mine` is created.
  // The view shows it above the old row nevertheless.
  search_again();
  db.create(JOB, { hours: 2 }, 'mine');
  run_scheduled();
  expect(seen).toEqual([['old'], ['mine', 'old']]);
  const acted: string[][] = [];
  run_once(30, () => [first.get()]).then((read) => void acted.push(read));
  run_once(30, ids).then((read) => void acted.push(read));
  // Both actions still wait, though the view has rows to show. Nothing is awaited in this test, so
  // `then` has to call back during `arrive_all` for the next check to hold.
  expect(acted).toEqual([]);
  server.add(JOB, { new: { hours: 3 } });
  arrive_all();
  expect(acted).toEqual([['mine'], ['mine', 'new', 'old']]);

  db.change_user('ben', 'ann');
  db.create(JOB, { hours: 4 }, 'of Ben');
  run_scheduled();
  // The row created after the change of user must not turn up among those drawn for the one
  // before.
  expect(seen.at(-1)).toEqual(['mine', 'new', 'old']);
  for (const one of [reader, group]) one.destroy();
});
