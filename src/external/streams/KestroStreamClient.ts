import { KestroSSEType } from '@/constants/streams';
import type { StreamEnvelopeEvent } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { EventStreamClient } from './EventStreamClient';
import { merge } from './stream_utilities';

const TYPES: ReadonlySet<string> = new Set(Object.values(KestroSSEType));

/** Reads what the app's server streams: the final reply, and the streams that travel with it. */
export abstract class KestroStreamClient extends EventStreamClient {
  /** The final reply, as far as it is there. */
  protected res: AuthorValue;

  abstract onChildEvent(event: StreamEnvelopeEvent & { childId: string }): void;

  onEvent(event: StreamEnvelopeEvent): void {
    const [type = '', childId] = event.event?.split(' ') ?? [];
    if (!TYPES.has(type)) return;
    if (childId) this.onChildEvent({ ...event, event: type, childId });
    else if (type === KestroSSEType.Metadata && event.parsed?.type === 'res') {
      this.res = merge(this.res ?? {}, event.parsed.data);
    }
  }
  protected restart(): void {
    this.res = undefined;
  }
  override onEnd(): AuthorValue {
    super.onEnd();
    return this.res;
  }
}
