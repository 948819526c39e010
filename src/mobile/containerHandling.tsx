/*
 * Settles which view carries an element's container layout. If the type asks for an extra wrapper,
 * the layout goes to a view around the children and the outer view becomes a plain row; otherwise
 * the outer view has the layout itself. Style and children must therefore come from the same pair,
 * either `container_style` with `in_container` or both results of the hook.
 */
import type { ReactNode } from 'react';
import { View } from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import { is_fitting_width } from '@/lang/evaluation/element_props';
import { useWatcher } from './hooks/watchers';
import { getContainerStyle, useContainerStyle } from './styles/layoutHooks';
import type { Style, StyleRule } from './styles/rules';

/**
 * In a row, the wrapper's `flexGrow` acts on its width, while `stretch` gives it the full height.
 */
const around_wrapper: Style = { flexDirection: 'row', alignItems: 'stretch' };

/** Goes with children from `in_container`. */
export const container_style: StyleRule = {
  get: (instance) =>
    instance.element.should_add_extra_wrapper_native()
      ? around_wrapper
      : getContainerStyle(instance),
};

/** The children of an element, in a view of their own where its type asks for one. */
export const in_container = (instance: ElementInstance, children: ReactNode): ReactNode =>
  instance.element.should_add_extra_wrapper_native() ? (
    <ChildrenWrapper instance={instance}>{children}</ChildrenWrapper>
  ) : (
    children
  );

export function useContainerHandling(instance: ElementInstance, children: ReactNode) {
  // Asked for even when wrapped, because a hook can't be called conditionally. `ChildrenWrapper`
  // then asks for the style itself.
  const style = useContainerStyle(instance);
  const is_wrapped = instance.element.should_add_extra_wrapper_native();
  return {
    containerChildren: in_container(instance, children),
    containerStyle: is_wrapped ? around_wrapper : style,
  };
}

interface Props {
  instance: ElementInstance;
  style?: Style;
  children?: ReactNode;
}

const ChildrenWrapper = ({ instance, children }: Props) => (
  <WrapperView instance={instance} style={useContainerStyle(instance)}>
    {children}
  </WrapperView>
);

export function WrapperView({ instance, style, children }: Props) {
  const fits_width = useWatcher(() => is_fitting_width(instance), [instance]);
  // Later entries win: `style` may replace the maximum width, but never the `flexGrow`, which is 0
  // for a fitting width and 1 to fill the row.
  return (
    <View style={[{ maxWidth: '100%' }, style, { flexGrow: fits_width ? 0 : 1 }]}>{children}</View>
  );
}
