import { StreamStatus } from '@/constants/streams';
import { Box } from '@/u/shared/async/autorun';
import { Dependency } from '@/u/shared/async/dependency';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';
import { getStreamStates } from './stream_utilities';

const make_end_key = () => MakeKey(null, 'TextStream ended key');

/** A text that is still being written. */
export class TextStream {
  text = '';
  readonly textDependency = Dependency();
  readonly status = Box<StreamStatus>(StreamStatus.Waiting);
  readonly states = getStreamStates(this.status);
  readonly fields = {
    text_so_far: () => this.getText(),
    /** Waits for the end. */
    full_text: () => this.getFinalText(),
  };
  /** Another one when the reply has to begin anew. */
  private endKey = make_end_key();

  /** For the editor's previews. */
  static getSample(): TextStream {
    const sample = new TextStream();
    sample.onText('Lorem ipsum...');
    sample.onEnd();
    return sample;
  }

  getText(): string {
    this.textDependency.register();
    return this.text;
  }
  getFinalText(): string | undefined {
    this.textDependency.register();
    return ensure_ready(this.endKey) ? this.text : undefined;
  }
  getStatic(): string {
    return this.text;
  }
  /** What is still being written can't be stored. */
  dehydrate(): void {}

  setStatus(status: StreamStatus): void {
    if (status === StreamStatus.Done) this.onEnd();
    else this.status.set(status);
  }
  onText(text: string): void {
    if (!text) return;
    this.text += text;
    this.textDependency.invalidate();
  }
  onEnd(): void {
    this.status.set(StreamStatus.Done);
    this.endKey.turn();
    this.textDependency.invalidate();
  }
  /** The reply broke off, and comes again from its beginning. */
  restart(): void {
    this.text = '';
    this.status.set(StreamStatus.Waiting);
    if (this.endKey.is_turned()) this.endKey = make_end_key();
    this.textDependency.invalidate();
  }
}
