/*
 * Draws the actions that lie behind a swipeable row, and reports those that were placed outside of
 * one. Each button measures itself and writes its width into the row's shared widths; from these,
 * the shift and the expansion, place_action works out where each button and its background stand.
 * That happens in worklets, so the buttons follow the finger without a React render. The wrapper
 * of the row owns the shared values and decides which actions are drawn.
 */
import { useContext, useEffect } from 'react';
import type { LayoutChangeEvent } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import type { ElementInstance } from '@/core/element_instance';
import { owner_error } from '@/logger';
import {
  font_spacing_style,
  font_style,
  opacity_style,
  padding_style,
  rotation_style,
  shadow_style,
} from '@/native/style_hooks';
import type { NativeComponent } from '../nativeComponentRegistry';
import { ElementBackground, useBackgroundData, useBackgroundStyle } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import type { Style } from '../styles/rules';
import { ButtonContent, get_button_layout, label_base, styles } from './Button';
import {
  SwipeableElementWrapperContext,
  type SwipeableRow,
} from './SwipeableElementWrapperContext';
import { place_action, type Side } from './swipe_places';

/** In its own place the element shows nothing: the row draws its actions behind itself. */
export const SwipeActionElement: NativeComponent = ({ instance }) => {
  // The wrapper provides this context around the row, so a missing value means that no row is
  // there to draw the action.
  const is_in_row = !!useContext(SwipeableElementWrapperContext);
  useEffect(() => {
    if (is_in_row) return;
    owner_error('Swipe action should be under swipeable wrapper', {
      display: `"${instance.element.get_name(true)}" shows only within the item of a vertical list`,
      element_id: instance.element_id(),
    });
  }, [instance, is_in_row]);
  return null;
};

/**
 * As high as the strip behind the row, whatever its content. The place along the row comes from
 * the animated style.
 */
const swipeAction: Style = { position: 'absolute', minHeight: '100%', maxHeight: '100%' };

const look = element_look(
  { get: () => styles.button },
  { get: get_button_layout },
  padding_style,
  placement_style,
  border_style,
  opacity_style,
  rotation_style,
  shadow_style,
  { get: () => swipeAction },
);

const label_look = element_look(label_base, font_style, font_spacing_style);

SwipeActionElement.looks = [look, label_look];

interface Props {
  instance: ElementInstance;
  /**
   * The shared values of the row, the same for the buttons of both sides.
   */
  row: SwipeableRow;
  side: Side;
  /** The ids of the side's actions, from left to right. */
  actions: readonly string[];
  /**
   * Whether this is the outermost action of a side that allows full swipes.
   */
  isFullSwipeAction: boolean;
}

/** The button of an action, which moves and widens with the row's shift. */
export function SwipeActionComponent({ instance, row, side, actions, isFullSwipeAction }: Props) {
  const id = instance.element_id();
  // The index is looked up among the ids of the same side, so the list must hold this action's own
  // id.
  const { viewStyle, swipeActionBackgroundStyle } = useSwipeActionAnimationStyles(
    { side, actions, index: actions.indexOf(id), isFullSwipeAction },
    row,
  );
  const measure = ({ nativeEvent }: LayoutChangeEvent) => {
    const { width } = nativeEvent.layout;
    // A new object is set, since the animated styles react to an assignment and not to a change
    // within the old object. The widths of the other actions are copied over, as both sides share
    // the record.
    row.widths.set({ ...row.widths.get(), [id]: width });
  };
  return (
    <ElementView
      accessible
      role="button"
      instance={instance}
      look={look}
      style={viewStyle}
      onLayout={measure}
      gestureCallback={row.closeSwipeableContainer}
    >
      <SwipeActionBackground instance={instance} style={swipeActionBackgroundStyle} />
      <ButtonContent instance={instance} look={label_look} numberOfLines={1} />
    </ElementView>
  );
}

interface Placing extends Omit<Props, 'instance' | 'row'> {
  index: number;
}

function useSwipeActionAnimationStyles(
  { side, actions, index, isFullSwipeAction }: Placing,
  // Apart, since a style follows only the values that it reads itself.
  { shift, widths, actionExpansionFactor }: SwipeableRow,
) {
  // Finds the place of this one action from the widths of its whole side. It takes the values as
  // arguments, so that each style below reads them itself and is run again when they change.
  const place = (shifted: number, measured: Record<string, number>, expansion: number) => {
    'worklet';
    // An action that has not been laid out yet counts with a width of 0, so the places are worked
    // out anew as each width comes in.
    const action = {
      side,
      index,
      isFullSwipeAction,
      widths: actions.map((id) => measured[id] ?? 0),
    };
    return place_action(action, shifted, expansion);
  };
  const viewStyle = useAnimatedStyle(() => {
    const found = place(shift.get(), widths.get(), actionExpansionFactor.get());
    // The raised action is drawn over its neighbours, which would otherwise hide it according to
    // their order.
    const zIndex = found.is_raised ? 2 : 1;
    // Leading actions are placed from the right edge of their strip and trailing ones from the
    // left. That is the edge next to the row, which moves as the strip widens.
    return side === 'leading' ? { right: found.offset, zIndex } : { left: found.offset, zIndex };
  });
  const swipeActionBackgroundStyle = useAnimatedStyle(() => {
    const found = place(shift.get(), widths.get(), actionExpansionFactor.get());
    // The background has a width and offset of its own, so it can reach beyond the button while
    // the label keeps its size.
    const { width, offset } = found.background;
    return side === 'leading' ? { right: offset, width } : { left: offset, width };
  });
  return {
    viewStyle: viewStyle as Style,
    swipeActionBackgroundStyle: swipeActionBackgroundStyle as Style,
  };
}

/**
 * Taken out of the layout, so that its changing width does not alter the width that the button
 * measures.
 */
const behind: Style = { position: 'absolute', top: 0, height: '100%' };
const fills: Style = { height: '100%' };

/**
 * Both hooks run at every render, whichever of the two is drawn. Background data takes precedence,
 * and the plain colour shows only without it.
 */
function SwipeActionBackground({ instance, style }: { instance: ElementInstance; style: Style }) {
  const data = useBackgroundData(instance);
  const color = useBackgroundStyle(instance);
  return (
    <Animated.View style={[behind, style]}>
      {data ? <ElementBackground data={data} /> : <Animated.View style={[fills, color]} />}
    </Animated.View>
  );
}
