import type { AuthorValue } from '@/lang/contracts/values';
import {
  forget_sources,
  has_needed_reader,
  register_dependency,
  tell_readers,
} from '@/u/shared/async/dependency_new';
import {
  type Link,
  run_for,
  type Source,
  type Subscriber,
} from '@/u/shared/async/reactive_state_new';
import { get_or_make } from '@/u/shared/get_or_make';
import type { DB } from '../db';
import { type Recall, read_anew } from '../in_memory/item_expression';

/*
 * What lists ask about each of their things, such as whether it passes a constraint. An answer holds
 * until its thing changes. Then that thing alone is asked again, and whoever has read the answers runs
 * again only if it now gives another one: a change costs the same in a long list as in a short one.
 */

/** Some lists have gaps. */
export type ThingId = string | null;

/** So many are kept for whoever asks them again. */
const MOST_QUESTIONS = 20;

export class ThingQuestions {
  private readonly db: DB;
  private readonly questions = new Map<string, Question>();
  private readonly readers = new Map<string, ThingReader>();

  constructor(db: DB) {
    this.db = db;
  }

  /** Who gives the same name asks the same. */
  ask<Answer>(
    name: string,
    ids: ThingId[],
    answer: (thing: AuthorValue, recall: Recall) => Answer,
  ): Answer[] {
    const question = get_or_make(this.questions, name, () => {
      if (this.questions.size >= MOST_QUESTIONS) this.forget_unread();
      const changed = (id: string) => this.changed(id);
      const is_asked = (id: string) => this.is_asked(id);
      return new Question(this.db, (id) => {
        if (!id) return answer(null, read_anew);
        const reader = get_or_make(this.readers, id, () => new ThingReader(id, changed, is_asked));
        return run_for(reader, null, () => answer(this.db.get(id), reader.recall));
      });
    });
    return question.answers(ids) as Answer[];
  }

  end(id: string): void {
    this.readers.delete(id);
  }
  /** Somebody has typed another word to search for, say. */
  private forget_unread(): void {
    for (const [name, question] of this.questions) {
      if (!question.subs) this.questions.delete(name);
    }
  }
  private is_asked(id: string): boolean {
    return [...this.questions.values()].some(
      (question) => question.knows(id) && has_needed_reader(question),
    );
  }
  private changed(id: string): void {
    this.forget_unread();
    for (const question of this.questions.values()) {
      question.forget(id);
      if (question.is_outdated(id)) tell_readers(question, 1);
    }
  }
}

/** Reads one thing, for all questions. */
export class ThingReader implements Subscriber {
  deps: Link | null = null;
  depsTail: Link | null = null;
  readonly recomputing = false;
  /** What several questions need of the thing, until it changes. */
  readonly parts = new Map<string, unknown>();
  private readonly id: string;
  private readonly changed: (id: string) => void;
  private readonly is_asked: (id: string) => boolean;

  constructor(id: string, changed: (id: string) => void, is_asked: (id: string) => boolean) {
    this.id = id;
    this.changed = changed;
    this.is_asked = is_asked;
  }
  readonly recall: Recall = <T>(part: string, read: () => T): T => {
    if (this.parts.has(part)) return this.parts.get(part) as T;
    const value = read();
    this.parts.set(part, value);
    return value;
  };
  needed(): boolean {
    return this.is_asked(this.id);
  }
  _invalidate(): void {
    forget_sources(this);
    this.parts.clear();
    this.changed(this.id);
  }
}

class Question implements Source {
  subs: Link | null = null;
  subsTail: Link | null = null;
  private readonly db: DB;
  private readonly ask: (id: ThingId) => unknown;
  private readonly known = new Map<ThingId, unknown>();
  /** The answers that readers have of things that changed since. */
  private readonly outdated = new Map<ThingId, unknown>();

  constructor(db: DB, ask: (id: ThingId) => unknown) {
    this.db = db;
    this.ask = ask;
  }

  answers(ids: ThingId[]): unknown[] {
    // From now on this reader has other answers than those who read before: they have to hear of it first.
    this.updateIfNecessary();
    register_dependency(this);
    const { known } = this;
    // All that are missing begin to load before the first one is waited for.
    for (const id of ids) if (id && !known.has(id)) this.db.get(id).precache?.();
    return ids.map((id) => (known.has(id) ? known.get(id) : this.work_out(id)));
  }
  private work_out(id: ThingId): unknown {
    const answer = this.ask(id);
    this.known.set(id, answer);
    return answer;
  }

  knows(id: string): boolean {
    return this.known.has(id);
  }
  forget(id: string): void {
    const { known, outdated } = this;
    if (!known.has(id)) return;
    if (!outdated.has(id)) outdated.set(id, known.get(id));
    known.delete(id);
  }
  is_outdated(id: string): boolean {
    return this.outdated.has(id);
  }

  updateIfNecessary(): void {
    if (!this.outdated.size) return;
    const outdated = [...this.outdated];
    this.outdated.clear();
    if (!outdated.every(([id, answer]) => this.still_answers(id, answer))) tell_readers(this, 2);
  }
  /** What can't be told is left to the readers: they load the thing if they still want it, or fail. */
  private still_answers(id: ThingId, answer: unknown): boolean {
    if (this.known.has(id)) return this.known.get(id) === answer;
    if (!id || !this.db._has_local(id)) return false;
    try {
      return this.work_out(id) === answer;
    } catch {
      return false;
    }
  }
}
