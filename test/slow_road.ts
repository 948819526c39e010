/** Between a phone's database and its server: what is asked, answered and told arrives in any order. */
import { range_states } from '../src/constants/db.ts';
import type { DB } from '../src/db/db.ts';
import type { make_dice } from './dice.ts';
import type { MemoryDB } from './memory_db.ts';

type Ask = MemoryDB['elasticsearch'];

export class SlowRoad {
  readonly on_the_way: Array<() => void> = [];
  private readonly db: DB;
  private readonly is_busy: () => boolean;
  private is_doubted = false;

  /** While somebody is busy no list is searched again. */
  constructor(db: DB, is_busy = () => false) {
    this.db = db;
    this.is_busy = is_busy;
  }

  arrive(dice: ReturnType<typeof make_dice>): void {
    const [step] = this.on_the_way.splice(dice.below(this.on_the_way.length), 1);
    step?.();
  }
  carry(ask: Ask, ...[command, body, callback]: Parameters<Ask>): void {
    this.on_the_way.push(() =>
      ask(command, body, (error, reply) => {
        const sent = structuredClone(reply);
        this.on_the_way.push(() => callback(error, sent));
      }),
    );
  }
  /** News of things that are held change lists by themselves, all others have them searched again. */
  tell({ things }: MemoryDB, id: string): void {
    const { db } = this;
    const { version } = things.get(id) ?? {};
    this.on_the_way.push(() => {
      if (db._has_local(id)) db._local(id).set_latest_version(version, 'NOTIFIER');
      else this.search_again();
    });
  }
  /** All lists are, once, when none is loading. */
  search_again(): void {
    const { db } = this;
    if (this.is_doubted) return;
    this.is_doubted = true;
    const search = () => {
      const ranges = [...db.result_cache.values()].flatMap((list) => list.ranges);
      if (this.is_busy() || ranges.some(({ state }) => state === range_states.LOADING)) {
        this.on_the_way.push(search);
        return;
      }
      this.is_doubted = false;
      for (const key of [...db.result_cache.keys()]) db.invalidate_plan(key);
    };
    this.on_the_way.push(search);
  }
}
