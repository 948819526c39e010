/**
 * For whom a request waits in calm times, too: for edits of fields before it, since it may use what
 * they write; for all before it; for their replies, since one may make what it changes; or for all others,
 * however new they are.
 */
export type WaitsFor = 'edits' | 'earlier' | 'replies' | 'all';

/** A request that changes data, as the others see it. */
export interface Ordered {
  /** It writes what a user has given, and is answered soon. */
  readonly is_edit: boolean;
  readonly waits_for?: WaitsFor;
  /** Somebody signs in or out. */
  readonly changes_user: boolean;
  /**
   * Of those: somebody signs in. The server may have let him in though its answer was lost, and without that
   * answer what comes behind would be nobody's.
   */
  readonly signs_in: boolean;
  /** Its reply may take long, or may never come: nobody waits for it. */
  readonly holds_nobody: boolean;
  /** It has been on its way for so long that the server must have it: a workflow waits for a service. */
  readonly has_arrived: boolean;
  /** Those before it are answered: it may ask again whether it may leave. */
  take_turn(): void;
  /** Breaks off the attempt that is on its way. Another follows. */
  recall(): void;
}

/**
 * The requests that change data reach the server in the order in which they were made: else the
 * pauses between its attempts would let a newer edit overtake an older one, which then wins.
 *
 * In calm times none waits but for those that it names. From the first that has to be repeated on,
 * each leaves when those before it are answered, one after another, until none is left.
 *
 * A change of user is a wall: what was made before reaches the server before it, and whatever comes behind it waits
 * for its answer. Only who signs out without a connection goes on as the one he was.
 */
export class SendOrder {
  /** Not answered yet, the oldest first. */
  private readonly open: Ordered[] = [];
  /** Behind all of these, however new they are, until they leave. */
  private readonly last: Ordered[] = [];
  /** Of both, all that leave only when it is their turn, as all do that come behind one of them. */
  private readonly held = new Set<Ordered>();
  /** These do so, too, but hold back nobody who doesn't wait for edits. */
  private readonly patient = new Set<Ordered>();

  join(request: Ordered): void {
    const { waits_for, changes_user } = request;
    (waits_for === 'all' ? this.last : this.open).push(request);
    if (changes_user || waits_for === 'earlier') this.held.add(request);
    if (waits_for === 'replies') this.patient.add(request);
  }

  /** Asked before each attempt. Who may not leave now is told when his turn has come. */
  may_leave(request: Ordered): boolean {
    const needs_replies = request.changes_user || this.patient.has(request);
    const before = this.holding_before(request).filter((one) => needs_replies || !one.has_arrived);
    if (before.some((one) => this.held.has(one))) this.held.add(request);
    const may_leave =
      this.held.has(request) || this.patient.has(request)
        ? !before.length
        : !request.waits_for || !before.some(({ is_edit }) => is_edit);
    if (may_leave && request.waits_for === 'all') this.take_place(request);
    return may_leave;
  }

  /** The newer ones come behind it now, and are held as it is. */
  private take_place(request: Ordered): void {
    const place = this.last.indexOf(request);
    this.open.push(...this.last.splice(0, place + 1));
    this.held.add(request);
  }

  /** From now on it waits for no newer ones, and in calm times for edits alone. */
  end_wait(request: Ordered): void {
    if (this.last.includes(request)) {
      this.take_place(request);
      this.held.delete(request);
    } else if (!this.patient.delete(request)) return;
    request.take_turn();
  }

  /** An attempt has failed, and another follows. */
  repeat(request: Ordered, has_found_server: boolean): void {
    this.held.add(request);
    const place = this.open.indexOf(request);
    const goes_last = request.waits_for === 'all' && !request.signs_in && place >= 0;
    if (goes_last) this.last.unshift(...this.open.splice(place, 1));
    if (goes_last || request.holds_nobody) this.call_next();
    if (has_found_server) return;
    // A connection may have died without a word: nobody knows how long they would wait for replies.
    for (const one of this.holding_before(request)) if (!this.held.has(one)) one.recall();
  }

  /** It is answered, or given up. */
  leave(request: Ordered): void {
    this.held.delete(request);
    this.patient.delete(request);
    for (const list of [this.open, this.last]) {
      const place = list.indexOf(request);
      if (place >= 0) list.splice(place, 1);
    }
    this.call_next();
  }

  /** Whoever may leave now is told. */
  call_next(): void {
    let is_first = true;
    for (const one of this.all()) {
      if (is_first || !this.held.has(one)) one.take_turn();
      if (one.holds_nobody || one.has_arrived) continue;
      // Behind an edit everybody waits who does.
      if (one.is_edit) return;
      is_first = false;
    }
  }

  private all(): Ordered[] {
    return [...this.open, ...this.last];
  }

  private holding_before(request: Ordered): Ordered[] {
    const all = this.all();
    return all.slice(0, all.indexOf(request)).filter((one) => !one.holds_nobody);
  }
}
