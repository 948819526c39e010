/*
 * Measures an epoch as one transaction, with the work done meanwhile as its spans. `start` ends
 * the epoch before it and has scheduled autoruns traced; `end` corrects the start times and hands
 * the transaction over as completed. Spans and labels go to the active epoch, and without one the
 * functions measure nothing but still run what they are given.
 */
import { or_throw } from '@/lib';
import { get_active_epoch, set_active_epoch } from '@/u/client_storage';
import { measure_flushes } from '@/u/shared/async/autorun';
import { UUID } from '@/u/shared/ids';
import { is_edit_mode } from '@/u/shared/run_environment';
import {
  addTransactionLabels,
  startSpan as begin_span,
  endTransaction,
  type Labels,
  type Span,
  startTransaction,
  type Transaction,
  traceSpan as trace,
} from './apm';
import { EPOCHS, SPANS, type SpanType } from './performance_names';

export { endSpan } from './apm';

/** How long one thing takes as the user sees it. At most one epoch is active in the runtime. */
export class Epoch {
  readonly name: string;
  readonly id = UUID();
  readonly labels: Labels;
  readonly transaction: Transaction;

  constructor(name: string) {
    const { appname, location } = or_throw();
    // In edit mode the app being edited is the `id` of the query. Elsewhere this is false, and
    // `user_appname` falls back to the running app.
    const edited_app = is_edit_mode() && location.get_query().id;
    this.name = name;
    this.labels = {
      epoch_name: name,
      epoch_id: this.id,
      user_appname: edited_app || appname(),
      appname: appname(),
      url: location.base_url,
      page: location.get_page(),
    };
    // The transaction copies the labels, so later ones have to be written to both objects, as
    // `addEpochLabels` does.
    this.transaction = startTransaction(name, this.labels);
  }
}

export function start(name: string): void {
  end();
  set_active_epoch(new Epoch(name));
  // The callback looks up the active epoch at each flush, so after `end` a flush still runs, only
  // without a span.
  measure_flushes((flush) => {
    const { name, type } = SPANS.autorun_scheduled;
    traceSpan(name, type, flush);
  });
}

export function end(): void {
  const epoch = get_active_epoch();
  if (!epoch) return;
  const { transaction } = epoch;
  // A `timeOrigin` of 1000000 and a `fetchStart` of 5 give 1000005. Without a navigation entry the
  // times stay as recorded.
  const load_began = page_load_began();
  if (load_began && starts_at_page_load(EPOCHS, epoch.name)) {
    transaction.setStart(load_began);
    for (const span of transaction.spans) {
      if (starts_at_page_load(SPANS, span.name)) span.setStart(load_began);
    }
  }
  endTransaction(transaction);
  set_active_epoch();
}

/**
 * Compares the `name` inside each entry, not the key of the table; a name that isn't in the table
 * never moves.
 */
const starts_at_page_load = (
  table: Record<string, { name: string; start_at_page_load: boolean }>,
  name: string,
): boolean => Object.values(table).some((one) => one.name === name && one.start_at_page_load);

/** Milliseconds since the epoch; only a page knows it. */
function page_load_began(): number | undefined {
  const [page] = (globalThis.performance?.getEntriesByType?.('navigation') ??
    []) as PerformanceNavigationTiming[];
  return page && performance.timeOrigin + page.fetchStart;
}

export function addEpochLabels(labels: Labels): void {
  const epoch = get_active_epoch();
  if (!epoch) return;
  Object.assign(epoch.labels, labels);
  addTransactionLabels(labels);
}

export function startSpan(name: string, type: SpanType, sync = false): Span | undefined {
  const epoch = get_active_epoch();
  // `type` comes last, so it wins over an epoch label of that name. The spread gives each span the
  // labels known so far; later ones don't reach it.
  return epoch && begin_span(name, { ...epoch.labels, type }, sync);
}

export function traceSpan<T>(name: string, type: SpanType, fn: () => T): T {
  const epoch = get_active_epoch();
  return epoch ? trace(name, { ...epoch.labels, type }, fn) : fn();
}
