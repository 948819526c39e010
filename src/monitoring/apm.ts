/** Flat; dots may part the names. */
export type Labels = Record<string, unknown>;

/** Times are milliseconds since the epoch. The server reads these objects as they are. */
class Timed {
  readonly name: string;
  readonly labels: Labels;
  start = Date.now();
  end?: number;

  constructor(name: string, labels: Labels) {
    this.name = name;
    this.labels = { ...labels };
  }

  setStart(time: number): void {
    this.start = time;
  }
}

export class Span extends Timed {
  readonly sync: boolean;

  constructor(name: string, labels: Labels, sync: boolean) {
    super(name, labels);
    this.sync = sync;
  }
}

export class Transaction extends Timed {
  readonly spans: Span[] = [];
}

let current: Transaction | undefined;
let completed: Transaction[] = [];

export function startTransaction(name: string, labels: Labels = {}): Transaction {
  current = new Transaction(name, labels);
  return current;
}

export function endTransaction(transaction: Transaction): void {
  transaction.end = Date.now();
  completed.push(transaction);
  if (current === transaction) current = undefined;
}

/** For labels that cost more than they are worth when nobody reads them. */
export const in_transaction = (): boolean => !!current;

export function addTransactionLabels(labels: Labels): void {
  if (current) Object.assign(current.labels, labels);
}

/** Nothing starts outside a transaction. */
export function startSpan(name: string, labels: Labels = {}, sync = false): Span | undefined {
  if (!current) return undefined;
  const span = new Span(name, labels, sync);
  current.spans.push(span);
  return span;
}

export function endSpan(span?: Span | null): void {
  if (span) span.end = Date.now();
}

export function traceSpan<T>(name: string, labels: Labels, fn: () => T): T {
  const span = startSpan(name, labels, true);
  try {
    return fn();
  } finally {
    endSpan(span);
  }
}

export const getCompletedTransactions = (): Transaction[] => completed;

/** Whoever holds the list keeps it. */
export function clearCompletedTransactions(): void {
  completed = [];
}
