import { beforeAll, expect, test } from 'vitest';
import { NotReadyError } from '@/u/shared/errors';
import { make_dice } from '../../../test/dice';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { SlowRoad } from '../../../test/slow_road';
import { open_world } from '../../../test/world';

/** GAMES=50000 plays more games, SEED=1001 others. */
const GAMES = Number(process.env.GAMES ?? 1000);
const FIRST = Number(process.env.SEED ?? 1);
/** What they show comes once in many thousand games. */
const RARE = [44_072, 64_247, 106_966, 126_608];
const JOB = 'custom.job';
const TURNS = 40;
/** A list that is not complete by then never will be. */
const MOST_TURNS = 400;
const WINDOWS = [
  [0, 6],
  [6, 6],
  [0, 12],
  [12, 6],
  [0, 18],
  [0, 30],
] as const;
const ALL = [0, 60] as const;

class SlowDB extends MemoryDB {
  readonly road = new SlowRoad(this);

  override elasticsearch(...asked: Parameters<MemoryDB['elasticsearch']>) {
    this.road.carry((...arrived) => super.elasticsearch(...arrived), ...asked);
  }
  override notify_maybe_invalid(): void {
    this.road.search_again();
  }
}

let db: SlowDB;
beforeAll(() => {
  add_thing_types({ job: { hours: 'number' } });
  open_world({ lib: { db_instance: () => db } });
});

/** Gives what the list shows in the end, and what the server has. */
function play(seed: number): [shown: unknown, right: string[]] {
  const dice = make_dice(seed);
  db = new SlowDB();
  const plan = {
    t: 'CallSearch',
    type: JOB,
    // A list of its own: what one game finds out about the server's order is no concern of the next.
    constraints: [{ key: 'hours', constraint_type: 'greater than', value: -seed }],
    sorts_list: [{ sort_field: 'hours', descending: false }],
  };
  const there = () => [...db.things].flatMap(([id, { data }]) => (data ? [{ id, ...data }] : []));
  let count = 0;
  const write = (id: string, is_there = true) => {
    count++;
    // No two are equal.
    db.add(JOB, { [id]: is_there ? { hours: dice.below(240) + count / 1000 } : null });
  };
  while (count < 24) write(`job ${count}`);
  // In some shops jobs are only added, in others only done.
  const [new_jobs, done_jobs] = [dice.one_of([0, 0.5, 1]), dice.one_of([0, 0.5, 1])];
  const change = () => {
    const is_new = dice.happens(new_jobs);
    const id = is_new ? `job ${count}` : dice.one_of(there()).id;
    write(id, is_new || !dice.happens(done_jobs));
    db.road.tell(db, id);
  };
  const read = ([from, n]: readonly [number, number]) => {
    try {
      return db.execute_get_children(plan, from, n);
    } catch (error) {
      if (error instanceof NotReadyError) return 'still loading';
      throw error;
    }
  };

  for (let turn = 0; turn < TURNS; turn++) {
    if (dice.happens(0.2)) change();
    else if (dice.happens(0.4)) read(dice.one_of(WINDOWS));
    else db.road.arrive(dice);
  }
  for (let turn = 0; turn < MOST_TURNS; turn++) {
    read(ALL);
    if (!db.road.on_the_way.length) break;
    db.road.arrive(dice);
  }
  const sorted = there().sort((one, other) => one.hours - other.hours);
  return [read(ALL), sorted.map(({ id }) => id)];
}

test('a list that is read in parts while others change it has all its rows in the end', () => {
  const seeds = Array.from({ length: GAMES }, (_, game) => FIRST + game);
  for (const seed of [...RARE, ...seeds]) {
    const [shown, right] = play(seed);
    expect(shown, `game ${seed}`).toEqual(right);
  }
});
