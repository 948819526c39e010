import { rehydrate_tree } from '@/db/hydrate';
import { CallStreamHandler } from '@/external/streams/CallStreamHandler';
import type { StreamEnvelopeEvent } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { PromiseClass } from '@/u/shared/async/k_async';
import { own } from '@/u/shared/k_object';
import type { StepOutcome } from './skipped_steps';

/** Follows what the server does of one action. */
export abstract class BaseActionHandler {
  abstract readonly isStream: boolean;
  readonly promises: {
    /** Resolved when the result can be read, be it complete or not. */
    ready: PromiseClass<AuthorValue>;
    /** Resolved by the server's word that the step is done. */
    done: PromiseClass<StepOutcome>;
  };

  constructor(child_id: string, ready?: PromiseClass<AuthorValue>) {
    const done = new PromiseClass<StepOutcome>(undefined, `${child_id}.done`);
    this.promises = { ready: ready ?? done, done };
    // Most of them nobody waits for: that the run has failed is told elsewhere.
    for (const promise of [done, this.promises.ready]) promise.then(null, () => {});
  }

  onEvent({ parsed }: StreamEnvelopeEvent): void {
    if (parsed?.type === 'stepRes') this.take(parsed.data);
  }
  /** The first word counts: the final outcome tells the same once more. */
  take(outcome: StepOutcome): void {
    this.promises.done.resolve(rehydrate_tree(or_throw().db_instance(), outcome));
  }
  fail(error: unknown): void {
    this.promises.done.reject(error);
  }
  restart(): void {}

  abstract getRes(): AuthorValue;
  getFinalRes(): PromiseClass<StepOutcome> {
    return this.promises.done;
  }
}

export class NonStreamActionHandler extends BaseActionHandler {
  readonly isStream = false;

  getRes(): PromiseClass<StepOutcome> {
    return this.promises.done;
  }
}

/** Ready when the first piece is there: later actions read the result while it grows. */
export class StreamActionHandler extends BaseActionHandler {
  readonly isStream = true;
  readonly callHandler: CallStreamHandler;
  private readonly action_id: string;
  /** Where the server has told the result as a whole. */
  private result?: { value: AuthorValue };

  constructor(child_id: string, action_id: string, call: AuthorValue) {
    super(child_id, new PromiseClass<AuthorValue>(undefined, `${child_id}.ready`));
    this.action_id = action_id;
    this.callHandler = new CallStreamHandler(call);
    this.callHandler.promises.active.then(() => this.promises.ready.resolve(this));
  }

  override onEvent(event: StreamEnvelopeEvent): void {
    super.onEvent(event);
    this.callHandler.onEvent(event);
  }
  override take(outcome: StepOutcome): void {
    super.take(outcome);
    if (this.promises.ready.inspect().state !== 'pending') return;
    const { value } = this.promises.done.inspect() as { value?: StepOutcome };
    this.result = { value: own(value?.step_results, this.action_id)?.return_value };
    this.promises.ready.resolve(this);
  }
  override fail(error: unknown): void {
    super.fail(error);
    this.promises.ready.reject(error);
    this.callHandler.onEnd();
  }
  override restart(): void {
    this.callHandler.restart();
  }

  /** Live while the call streams. */
  getRes(): AuthorValue {
    return this.result ? this.result.value : this.callHandler.getRes();
  }
}
