import { BottomTabBarHeightContext } from '@react-navigation/bottom-tabs';
import { HeaderHeightContext } from '@react-navigation/elements';
import { useContext, useLayoutEffect, useMemo, useRef } from 'react';
import { type SharedValue, useAnimatedStyle, useSharedValue } from 'react-native-reanimated';
import { getAppBar } from '@/core/core_elements/shared/app_bar_utils';
import { globalBarHasTabItem } from '@/core/core_elements/shared/tab_bar_utils';
import { holds_one_list } from '@/core/core_elements/shared/view_types';
import type { ElementInstance } from '@/core/element_instance';
import { UnexpectedError } from '@/u/shared/errors';
import { useScreenSafeAreaInsets } from '../hooks/screen';
import { useProperties, useWatcher } from '../hooks/watchers';
import { KeyboardContext } from '../scopes/KeyboardContext';
import { SheetContext } from '../scopes/SheetContext';
import { TabScreenContext } from '../scopes/TabScreenContext';
import { SIDES, type Side } from './borders';
import { mapTransition } from './movements';
import { type TransitionData, useTransitionData } from './transitions';

export type Insets = Record<Side, number>;
const none: Partial<Insets> = {};

/** The height of the header above the view; none in a sheet. */
export function useHeaderHeightCustom(): number {
  const height = useContext(HeaderHeightContext);
  const { hasSheetAncestor } = useContext(SheetContext);
  if (hasSheetAncestor) return 0;
  if (height === undefined) {
    throw new UnexpectedError(
      "Couldn't find the header height. Are you inside a screen in a navigator with a header?",
    );
  }
  return height;
}

/** What the bars of the app cover of the view that the element stands in. A sheet is over them. */
export function useOverlayInsets(instance: ElementInstance): { top?: number; bottom?: number } {
  const header_height = useHeaderHeightCustom();
  const tab_bar_height = useContext(BottomTabBarHeightContext) ?? 0;
  const tab_bar = useContext(TabScreenContext)?.tabBarInstance;
  const is_hidden = useWatcher(() => tab_bar?.state('tab_bar_hidden') === true, [tab_bar]);

  const view = instance.root_instance().element;
  const has_app_bar = !!getAppBar(view);
  const has_tab_bar =
    !is_hidden &&
    (globalBarHasTabItem(view.id() as string) || !!view.get_static_property('show_tab_bar'));
  const { hasSheetAncestor } = useContext(SheetContext);
  return useMemo(
    () =>
      hasSheetAncestor
        ? none
        : {
            ...(has_app_bar && { top: header_height }),
            ...(has_tab_bar && { bottom: tab_bar_height }),
          },
    [hasSheetAncestor, header_height, has_app_bar, has_tab_bar, tab_bar_height],
  );
}

/** What the device covers of a view that wants to keep clear of it. */
function useSafeInsets(view: ElementInstance): Partial<Insets> {
  const insets = useScreenSafeAreaInsets();
  const [is_wanted] = useProperties(view, ['show_safe_area']);
  return is_wanted === true ? insets : none;
}

/** For a list that fills its view. */
export function useListSafeArea(instance: ElementInstance): {
  paddingTop?: number;
  paddingBottom?: number;
} {
  const overlay = useOverlayInsets(instance);
  const safe = useSafeInsets(instance.root_instance());
  if (instance.parent()?.element.type() !== 'Page') return {};
  return {
    paddingTop: overlay.top ?? safe.top,
    paddingBottom: overlay.bottom === undefined ? safe.bottom : undefined,
  };
}

/** How the content of a view stays clear of bars and of the device's own shape. */
export function usePageSafeArea(instance: ElementInstance) {
  const overlay = useOverlayInsets(instance);
  const safe = useSafeInsets(instance);
  const is_list = holds_one_list(instance.element);
  return {
    adjustmentBehavior: getAppBar(instance.element) ? ('automatic' as const) : ('never' as const),
    subBottomOffset: 0,
    paddingTop: is_list ? 0 : (overlay.top ?? safe.top),
    paddingBottom: overlay.bottom ?? (is_list ? 0 : safe.bottom),
    paddingLeft: safe.left,
    paddingRight: safe.right,
    minHeight: undefined,
  };
}

export type SafeAreaMode = 'none' | 'outer' | 'inner';

interface Paddings {
  paddingTop?: number;
  paddingRight?: number;
  paddingBottom?: number;
  paddingLeft?: number;
}

interface Options {
  /** What is given here counts in place of what the device covers. */
  overriddenInsets?: Partial<Insets>;
  /** Worklets that reshape a result; without an answer it stays. */
  mapInsets?: (insets: Insets) => Insets | undefined;
  mapPaddings?: (paddings: Paddings) => Paddings | undefined;
  /** Rises with the keyboard. */
  addKeyboard?: boolean;
}

const NAMES = SIDES.flatMap((side) => [`margin_${side}`, `padding_${side}`]);
const PADDINGS = {
  top: 'paddingTop',
  right: 'paddingRight',
  bottom: 'paddingBottom',
  left: 'paddingLeft',
} as const;

/**
 * For an element that is held by the sides of the screen: how far it stays away from each, and its
 * paddings. It keeps clear of the listed sides, from outside or within itself.
 */
export function useSafeAreaMarginPadding(
  instance: ElementInstance,
  mode: SafeAreaMode,
  sides: readonly Side[],
  { overriddenInsets, mapInsets, mapPaddings, addKeyboard }: Options = {},
) {
  const insets = useScreenSafeAreaInsets();
  const keyboard = useContext(KeyboardContext)?.keyboardAdjustment;
  const transitions = useTransitionData(instance, NAMES);
  const lengths = useMovingLengths(instance, transitions);
  const covered = addKeyboard ? keyboard : undefined;

  const insetStyle = useAnimatedStyle(() => {
    const result = {} as Insets;
    SIDES.forEach((side, at) => {
      const margin = lengths[2 * at]?.get() ?? 0;
      const under_keyboard = (side === 'bottom' && covered?.get()) || 0;
      const is_kept_clear = mode === 'outer' && sides.includes(side);
      const inset = overriddenInsets?.[side] || (is_kept_clear ? insets[side] : 0);
      result[side] = margin + Math.max(inset, under_keyboard);
    });
    return mapInsets?.(result) ?? result;
  });
  const paddingStyle = useAnimatedStyle(() => {
    const result: Paddings = {};
    SIDES.forEach((side, at) => {
      const margin = lengths[2 * at]?.get() ?? 0;
      const padding = lengths[2 * at + 1]?.get();
      const under_keyboard = (side === 'bottom' && covered?.get()) || 0;
      const is_kept_clear =
        mode === 'inner' && sides.includes(side) && overriddenInsets?.[side] === undefined;
      result[PADDINGS[side]] = is_kept_clear
        ? (padding ?? 0) + Math.max(insets[side] - under_keyboard - margin, 0)
        : padding;
    });
    return mapPaddings?.(result) ?? result;
  });
  return { insetStyle, paddingStyle };
}

/** The margins and paddings by `NAMES`, which move to later values with the element's transitions. */
function useMovingLengths(
  instance: ElementInstance,
  transitions: TransitionData,
): SharedValue<number>[] {
  const values = useProperties(instance, NAMES).map((value) => value ?? 0);
  const lengths = NAMES.map((_, at) => useSharedValue<number>(values[at] ?? 0));
  const drawn = useRef<ElementInstance>(undefined);
  useLayoutEffect(() => {
    const moves = drawn.current === instance;
    if (values.length) drawn.current = instance;
    values.forEach((value, at) => {
      lengths[at]?.set(moves ? mapTransition(value, transitions[at]) : value);
    });
  }, [instance, ...NAMES.map((_, at) => values[at])]);
  return lengths;
}
