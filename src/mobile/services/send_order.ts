/** A request that changes data, as the others see it. */
export interface Ordered {
  /** Its reply may take long, or may never come: nobody waits for it. */
  readonly holds_nobody: boolean;
  /** Those before it are answered: it may ask again whether it may leave. */
  take_turn(): void;
  /** Breaks off the attempt that is on its way. Another follows. */
  recall(): void;
}

/**
 * The requests that change data reach the server in the order in which they were made: else the
 * pauses between its attempts would let a newer edit overtake an older one, which then wins.
 *
 * In calm times none waits. From the first that has to be repeated on, each leaves when those before
 * it are answered, one after another, until none is left.
 */
export class SendOrder {
  /** Not answered yet, the oldest first. */
  private readonly open: Ordered[] = [];
  /** Of these, all that leave only when it is their turn. */
  private readonly held = new Set<Ordered>();

  join(request: Ordered, waits = false): void {
    this.open.push(request);
    if (waits) this.held.add(request);
  }

  /** Asked before each attempt. Who may not leave now is told when his turn has come. */
  may_leave(request: Ordered): boolean {
    const before = this.holding_before(request);
    if (before.some((one) => this.held.has(one))) this.held.add(request);
    return !before.length || !this.held.has(request);
  }

  /** An attempt has failed, and another follows. */
  repeat(request: Ordered, has_found_server: boolean): void {
    this.held.add(request);
    if (request.holds_nobody) this.call_next();
    if (has_found_server) return;
    // A connection may have died without a word: nobody knows how long they would wait for replies.
    for (const one of this.holding_before(request)) if (!this.held.has(one)) one.recall();
  }

  /** It is answered, or given up. */
  leave(request: Ordered): void {
    this.held.delete(request);
    this.open.splice(this.open.indexOf(request), 1);
    this.call_next();
  }

  private call_next(): void {
    for (const one of [...this.open]) {
      if (this.held.has(one)) one.take_turn();
      if (!one.holds_nobody) return;
    }
  }

  private holding_before(request: Ordered): Ordered[] {
    return this.open.slice(0, this.open.indexOf(request)).filter((one) => !one.holds_nobody);
  }
}
