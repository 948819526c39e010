type Visibility = { timestamp: number; visibility: string };

/**
 * Counts down a time limit. For a web page that asks for it, only the time during which the page
 * could be seen counts: browsers slow hidden pages down.
 */
export class TimeLimit {
  private readonly milliseconds: number;
  private readonly page: Document | undefined;
  private readonly log: Visibility[] = [];
  private readonly note = () => {
    this.log.push({ timestamp: Date.now(), visibility: this.page?.visibilityState ?? 'visible' });
  };

  constructor(milliseconds: number, page?: Document) {
    this.milliseconds = milliseconds;
    this.page = page;
    this.note();
    page?.addEventListener('visibilitychange', this.note);
  }

  remaining(): number {
    const now = Date.now();
    const spent = this.log.reduce((sum, { timestamp, visibility }, at) => {
      const until = this.log[at + 1]?.timestamp ?? now;
      return visibility === 'visible' ? sum + until - timestamp : sum;
    }, 0);
    return this.milliseconds - spent;
  }

  stop(): void {
    this.page?.removeEventListener('visibilitychange', this.note);
  }
}
