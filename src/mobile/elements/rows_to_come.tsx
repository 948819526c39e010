import { useCallback, useContext, useRef, useState } from 'react';
import { type HostInstance, useWindowDimensions, View } from 'react-native';
import { useAnimatedReaction } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { get_or_make } from '@/u/shared/get_or_make';
import { type Scroller, ScrollerContext, useScrolled } from '../scrollPosition';

/*
 * A short list is as high as all of its rows, and scrolls with the view or the sheet around it. The
 * rows of a long one are drawn as somebody comes near them: an empty space stands for the others.
 */

/** Rows that are drawn at a time. */
const STEP = 12;
/** How far below the upper edge of what is seen rows are drawn, in heights of the screen. */
const SIGHT = 1.5;
/** In points: whoever has scrolled as far again may need more rows. */
const WAY = 50;

const shown_types = ['Button', 'Group', 'Icon', 'Image', 'Shape', 'Text'];
const answers = new WeakMap<GenericElement, boolean>();

/** Others, such as inputs, count for their view wherever it is scrolled. */
const is_only_shown = (element: GenericElement): boolean =>
  get_or_make(answers, element, () =>
    element
      .elements()
      .to_array()
      .every((one) => shown_types.includes(one.type()) && is_only_shown(one)),
  );

interface ToCome {
  /** How many rows are not drawn yet. */
  rows: number;
  scroller: Scroller;
  draw_more(): void;
}

interface Rows {
  drawn: number;
  /** Nothing where all are drawn. */
  to_come?: ToCome;
}

/** How many rows of a short list to draw now. */
export function useRows(template: ElementInstance | null, rows: number): Rows {
  const scroller = useContext(ScrollerContext);
  const [drawn, draw] = useState(STEP);
  const draw_more = useCallback(() => draw(drawn + STEP), [drawn]);
  const are_few = rows <= drawn + STEP;
  if (!scroller || !template || are_few || !is_only_shown(template.element)) return { drawn: rows };
  return { drawn, to_come: { rows: rows - drawn, scroller, draw_more } };
}

interface Props extends ToCome {
  /** The rows above. */
  drawn: number;
  /** Between two rows, in points. */
  gap: number;
  /** Of a row, in points. */
  least_height: number;
}

const top_of = ({ current }: { current: HostInstance | null }): number =>
  current?.getBoundingClientRect().top ?? 0;

/** As high as the rows that it stands for, if they are like those above. */
export function RowsToCome({ rows, drawn, gap, least_height, scroller, draw_more }: Props) {
  const space = useRef<HostInstance>(null);
  const screen = useWindowDimensions().height;
  const [row_height, learn] = useState(least_height + gap);
  const height = Math.max(rows * row_height - gap, 1);

  /** How far the scroller was when it last told. */
  const scrolled = useRef(0);
  const [is_placed, place] = useState(false);
  const look = useCallback(
    (offset: number) => {
      scrolled.current = offset;
      const { view, content } = scroller;
      const top = top_of(space) - top_of(content);
      // A phone knows where things are once they rest, and how far they are scrolled once they move.
      const is_near = [offset, top_of(view) - top_of(content)].some(
        (edge) => top < edge + SIGHT * screen && top + height > edge - screen,
      );
      if (is_near) draw_more();
    },
    [scroller, screen, height, draw_more],
  );
  return (
    <>
      <View
        ref={space}
        style={{ width: '100%', height }}
        onLayout={({ nativeEvent: { layout } }) => {
          learn(layout.y / drawn);
          place(true);
          look(scrolled.current);
        }}
      />
      {is_placed && <Follower view={scroller.view} look={look} />}
    </>
  );
}

/** Comes when the rows are on the screen: nobody scrolls before, and the library takes its time. */
function Follower({ view, look }: { view: Scroller['view']; look(offset: number): void }) {
  const scrolled = useScrolled(view);
  useAnimatedReaction(
    () => Math.round(scrolled.get() / WAY) * WAY,
    (offset, last) => {
      if (last !== null && offset !== last) scheduleOnRN(look, offset);
    },
    [look],
  );
  return null;
}
