import type { StreamEnvelopeEvent } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { Dependency } from '@/u/shared/async/dependency';
import { CallStreamHandler } from './CallStreamHandler';
import { KestroStreamClient } from './KestroStreamClient';

/** Follows one call that streams. */
export class CallStreamClient extends KestroStreamClient {
  readonly handler: CallStreamHandler;
  /** Invalidated when the request has ended: until then the call's readers get the live result. */
  readonly dependency = Dependency();

  constructor(call: ConstructorParameters<typeof CallStreamHandler>[0]) {
    super();
    this.handler = new CallStreamHandler(call);
  }

  onChildEvent(event: StreamEnvelopeEvent): void {
    this.handler.onEvent(event);
  }
  getRes(): AuthorValue {
    return this.handler.getRes();
  }
  protected override restart(): void {
    super.restart();
    this.handler.restart();
  }
  /** Throws what has failed on the way: the text is not the whole one then. */
  override onEnd(): AuthorValue {
    super.onEnd();
    this.handler.onEnd();
    if (this.handler.error) throw this.handler.error;
    return this.handler.getStaticRes();
  }
}
