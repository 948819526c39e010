import type { HostInstance } from 'react-native';
import type {
  LongPressGestureHandlerProps,
  PointerType,
  State,
  TapGestureHandlerProps,
} from 'react-native-gesture-handler';
import type { TouchEventType } from 'react-native-gesture-handler/lib/typescript/TouchEventType';
import {
  attach,
  detach,
  device,
  type GestureNews,
  next_tag,
  type Place,
} from '@/platform/gesture_device';

/*
 * Feels fingers with the device's own recognisers, and answers them here. The library that knows them makes
 * an animated view around each view that is tapped, which an app has by the hundred, and needs the whole
 * library for animations: whatever follows a finger as it moves is made with it.
 */

/** What happens to one gesture. */
export interface Answers {
  begins?(): void;
  /** A finger has moved before it is known whether this is the gesture. */
  moves?(place: Place): void;
  succeeds?(place: Place, pointer: PointerType): void;
  /** However it ended. */
  ends?(): void;
}

export interface Recogniser extends Answers {
  kind: 'TapGestureHandler' | 'LongPressGestureHandler';
  settings: TapGestureHandlerProps & LongPressGestureHandlerProps & { needsPointerData?: boolean };
}

/** Those of a group go on side by side, and each group waits until those before it have failed. */
export type Recognisers = readonly (readonly Recogniser[])[];

// The library's numbers: its modules run later.
const UNDETERMINED: typeof State.UNDETERMINED = 0;
const FAILED: typeof State.FAILED = 1;
const BEGAN: typeof State.BEGAN = 2;
const CANCELLED: typeof State.CANCELLED = 3;
const ACTIVE: typeof State.ACTIVE = 4;
const END: typeof State.END = 5;
const TOUCHES_MOVE: typeof TouchEventType.TOUCHES_MOVE = 2;
const are_over: readonly State[] = [FAILED, CANCELLED, END];

/** Of a key and of a screen reader, which press at no place. */
export const NOT_AT_A_PLACE: readonly PointerType[] = [3, 4];

function answer(answers: Answers, news: GestureNews): void {
  const { state } = news;
  if ('changedTouches' in news) {
    const [touch] = news.changedTouches;
    if (news.eventType === TOUCHES_MOVE && state === BEGAN && touch) answers.moves?.(touch);
  } else if (news.oldState === undefined || state === news.oldState) return;
  else if (state === BEGAN && news.oldState === UNDETERMINED) answers.begins?.();
  else if (state === ACTIVE) answers.succeeds?.(news, news.pointerType);
  else if (are_over.includes(state)) answers.ends?.();
}

/**
 * Has the view feel fingers, until the function that it gives is called. Of a finger that is still down then
 * the device tells nothing more: its gesture ends here.
 */
export function recognise(view: HostInstance, groups: Recognisers): () => void {
  const before: number[] = [];
  const under_way = new Set<Answers>();
  for (const group of groups) {
    const tags = group.map(() => next_tag());
    group.forEach(({ kind, settings, ...answers }, at) => {
      const tag = tags[at] as number;
      device.createGestureHandler(kind, tag, settings);
      attach(tag, view, (news) => {
        if (are_over.includes(news.state)) under_way.delete(answers);
        else under_way.add(answers);
        answer(answers, news);
      });
    });
    const are_alone = !before.length && tags.length < 2;
    for (const tag of are_alone ? [] : tags) {
      device.configureRelations(tag, {
        waitFor: [...before],
        simultaneousHandlers: tags.filter((other) => other !== tag),
        blocksHandlers: [],
      });
    }
    before.push(...tags);
  }
  return () => {
    for (const tag of before) detach(tag);
    for (const { ends } of under_way) ends?.();
  };
}
