import type { ReactNode } from 'react';
import { type HostInstance, StyleSheet, View, type ViewProps } from 'react-native';
import Animated, { useAnimatedRef } from 'react-native-reanimated';
import type { ElementInstance } from '@/core/element_instance';
import { ElementWrapper, type GestureProps } from '../elementWrapper';
import { useLook } from '../hooks/look';
import { type BackgroundData, ElementBackground, get_background_data } from './backgrounds';
import { useSizingLayout } from './layoutHooks';
import type { Style, StyleRule } from './rules';
import { find_transitions, type MovingStyle, useMovingStyle } from './transitions';

/** How an element's view looks: all its styles as one, and what is drawn behind its content. */
export interface ElementLook {
  /** What is set at once. */
  style: Style;
  /** Styles that move, each with its transitions. */
  moving: MovingStyle[] | undefined;
  background: BackgroundData | undefined;
}

type ComputeLook = (instance: ElementInstance) => ElementLook;

/** The look that these styles make, later ones over earlier ones. To be called by a module, once. */
export function element_look(...rules: StyleRule[]): ComputeLook {
  return (instance) => {
    const look: ElementLook = {
      style: {},
      moving: undefined,
      background: get_background_data(instance),
    };
    for (const rule of rules) {
      const style = rule.get(instance);
      const transitions = rule.moves && find_transitions(instance, rule.moves);
      if (rule.moves && transitions) {
        look.moving ??= [];
        look.moving.push({ style, transitions, apply: rule.moves.apply });
      } else Object.assign(look.style, style);
    }
    return look;
  };
}

const fix = (look: ElementLook): ElementLook => ({
  ...look,
  style: StyleSheet.create({ style: look.style }).style,
});

export const useElementLook = (
  instance: ElementInstance,
  look: ComputeLook,
): ElementLook | undefined => useLook(instance, look, fix);

interface Props extends ViewProps, GestureProps {
  instance: ElementInstance;
  /** Made by `element_look`. */
  look: ComputeLook;
  children?: ReactNode;
}

/** The view of an element, which feels the finger and tells its size to those who ask for it. */
export function ElementView({
  instance,
  look,
  style,
  children,
  gestureCallback,
  gestureType,
  ...props
}: Props) {
  const viewRef = useAnimatedRef<HostInstance>();
  const found = useElementLook(instance, look);
  const sizing = useSizingLayout(instance, viewRef, props.onLayout);
  const content = (
    <>
      {found?.background && <ElementBackground data={found.background} />}
      {children}
    </>
  );
  const given = { ...props, ...sizing, ref: viewRef };
  return (
    <ElementWrapper {...{ instance, viewRef, gestureCallback, gestureType }}>
      {found?.moving ? (
        <MovingView {...given} style={[found.style, style]} moving={found.moving}>
          {content}
        </MovingView>
      ) : (
        <View {...given} style={style ? [found?.style, style] : found?.style}>
          {content}
        </View>
      )}
    </ElementWrapper>
  );
}

function MovingView({ moving, style, ...props }: ViewProps & { moving: MovingStyle[] }) {
  return <Animated.View {...props} style={[style, useMovingStyle(moving)]} />;
}
