import { CommonActions } from '@react-navigation/native';
import { useContext, useLayoutEffect, useState } from 'react';
import { UnexpectedError } from '@/u/shared/errors';
import type { NativeComponent } from '../nativeComponentRegistry';
import { TabBarContext } from '../navigation/TabBarContext';
import { ButtonElement, ButtonView } from './Button';

/** Opens its tab. A press on the tab that is open tells its view, which scrolls to its top. */
export const TabItemElement: NativeComponent = ({ instance }) => {
  const tabs = useContext(TabBarContext);
  if (!tabs) throw new UnexpectedError('TabItem should be under tab bar');
  const { state, navigation } = tabs;
  const place = state.routes.findIndex(({ name }) => name === instance.element_id());
  const is_open = place === state.index;
  const select = () => void instance.state('tab_item_selected', is_open);
  // Known before its look is worked out: else an app opens with a tab on its way to being selected.
  useState(select);
  useLayoutEffect(select, [instance, is_open]);

  const open = () => {
    const route = state.routes[place];
    if (!route) return;
    const press = navigation.emit({ type: 'tabPress', target: route.key, canPreventDefault: true });
    if (is_open || press.defaultPrevented) return;
    navigation.dispatch({ ...CommonActions.navigate(route.name, route.params), target: state.key });
  };
  return (
    <ButtonView
      instance={instance}
      role="tab"
      focusable
      aria-selected={is_open}
      gestureCallback={open}
      gestureType="tap"
    />
  );
};
TabItemElement.looks = ButtonElement.looks;
