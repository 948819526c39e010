import type { Spec } from 'react-native-gesture-handler/lib/typescript/specs/NativeRNGestureHandlerModule';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type { Drawn } from './phone_layout.ts';

interface Recogniser {
  kind: string;
  /** The tag of its view. */
  view?: number;
}

/** In any view. */
const place = { x: 5, y: 5, absoluteX: 5, absoluteY: 5, pointerType: 0 };
/** From the finger's touch to the end of its tap. */
const tap = [
  { state: 0, eventType: 1, changedTouches: [place] },
  { oldState: 0, state: 2 },
  { state: 2, eventType: 3, changedTouches: [place] },
  { oldState: 2, state: 4 },
  { oldState: 4, state: 5 },
];

/**
 * What feels fingers on a phone. It does what it is asked once it is told to, all at once, and reports what
 * would end the app there.
 */
export class Fingers {
  private readonly asked: (() => void)[] = [];
  private readonly recognisers = new Map<number, Recogniser>();
  private readonly emit: (event: string, args: unknown) => void;
  private readonly report: (fault: string) => void;

  constructor(emit: Fingers['emit'], report: Fingers['report']) {
    this.emit = emit;
    this.report = report;
  }

  /** The native module. */
  module(): Partial<Spec> {
    const later =
      <Args extends unknown[]>(run: (...args: Args) => void) =>
      (...args: Args) =>
        void this.asked.push(() => run(...args));
    return {
      createGestureHandler: later((kind: string, tag: number, settings: AuthorValue) => {
        if (this.recognisers.has(tag)) this.report(`There is a recogniser ${tag} already`);
        if (/^(Tap|LongPress)/.test(kind) && settings.cancelsTouchesInView !== false) {
          this.report('No iPhone lets anybody type within this view');
        }
        this.recognisers.set(tag, { kind });
      }),
      attachGestureHandler: later((tag: number, view: number) => {
        const found = this.recognisers.get(tag);
        if (found) found.view = view;
        else this.report(`There is no recogniser ${tag}`);
      }),
      dropGestureHandler: later((tag: number) => void this.recognisers.delete(tag)),
      flushOperations: () => {
        for (const run of this.asked.splice(0)) run();
      },
    };
  }

  /** Taps the innermost of these views that feels it. */
  tap(views: readonly Drawn[]): void {
    for (const { tag, props } of views) {
      // Others are left out of the screen, or will be with their next look.
      if (props.collapsable !== false) continue;
      for (const [handlerTag, { kind, view }] of this.recognisers) {
        if (view !== tag || kind !== 'TapGestureHandler') continue;
        for (const news of tap) {
          const event =
            'oldState' in news ? 'onGestureHandlerStateChange' : 'onGestureHandlerEvent';
          this.emit(event, { ...place, ...news, handlerTag });
        }
        return;
      }
    }
    throw new Error('Nothing there feels a tap');
  }
}
