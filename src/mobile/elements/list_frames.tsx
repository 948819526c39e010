/*
 * Lays out a list that fills its view, with paddings, gaps and separator lines read from the
 * element's properties. `FullList` adds the safe area to the element's own padding and hands both
 * to `ListElement`. The spacing reaches the separators by context, since `ListElement` renders
 * them and passes them only their neighbours.
 */
import { type ComponentType, createContext, useContext, useRef } from 'react';
import { type HostInstance, StyleSheet, View } from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import { getPaddingStyle } from '@/native/style_hooks';
import { handleColor } from '../handleColor';
import { useLook } from '../hooks/look';
import { useSizingLayout } from '../styles/layoutHooks';
import { read, type Style } from '../styles/rules';
import { useListSafeArea } from '../styles/safeAreaHandling';
import { ListElement, type Neighbours } from './List';

interface Spacing {
  /** The space between two cells, and the line in it. */
  wrapperStyle: Style | undefined;
  /**
   * Undefined where no line is wanted, which includes an element that doesn't set `separators`.
   */
  separatorStyle: Style | undefined;
}

/**
 * Gap and line are independent. A gap of 12 with a hairline gives a box 12 points high with the
 * line in its middle; without a gap the line alone keeps the cells apart.
 */
function get_spacing(instance: ElementInstance): Spacing {
  const separators = read(instance, 'separators') ?? 'none';
  const width = read(instance, 'separator_width');
  const gap = get_gap(instance);
  return {
    wrapperStyle: gap ? { height: gap, justifyContent: 'center' } : undefined,
    separatorStyle:
      separators === 'none'
        ? undefined
        : {
            height: width === 'hairline' ? StyleSheet.hairlineWidth : Number(width ?? 0),
            marginLeft: separators === 'full' ? 0 : Number(read(instance, 'separator_inset') ?? 0),
            backgroundColor: handleColor(read(instance, 'separator_color')),
          },
  };
}

/** In points; 0 where cells touch. */
export const get_gap = (instance: ElementInstance): number =>
  read(instance, 'use_item_gap') === true ? Math.max(0, read(instance, 'item_row_gap') ?? 0) : 0;

/**
 * Outside a `FullList` there is no spacing, and a separator draws nothing.
 */
const SpacingContext = createContext<Spacing | undefined>(undefined);

/**
 * Makes a component, so call it once, outside of rendering: React would take the result of another
 * call for a different component and mount each separator anew.
 */
export const separator = (stands_between: (items: Neighbours) => boolean) =>
  function Separator(items: Neighbours) {
    // Read before the early return, because hooks have to run in the same order at each render.
    const { wrapperStyle, separatorStyle } = useContext(SpacingContext) ?? {};
    if (!stands_between(items)) return null;
    const line = separatorStyle && <View style={separatorStyle} />;
    return wrapperStyle ? <View style={wrapperStyle}>{line}</View> : line;
  };

const get_content_look = (instance: ElementInstance) => ({
  padding: getPaddingStyle(instance),
  is_reversed: read(instance, 'reverse_scroll') === true,
});

export const full_list_looks = [get_spacing, get_content_look];

const wrapper: Style = { flex: 1, flexDirection: 'column' };

interface Props {
  instance: ElementInstance;
  Separator: ComponentType<Neighbours>;
}

/** The list of a view that is a list: it fills the view, which draws what lies behind. */
export function FullList({ instance, Separator }: Props) {
  const viewRef = useRef<HostInstance>(null);
  const spacing = useLook(instance, get_spacing);
  const { padding, is_reversed } = useLook(instance, get_content_look) ?? {};
  const safe_area = useListSafeArea(instance);
  const top = sum(safe_area.paddingTop, padding?.paddingTop);
  const bottom = sum(safe_area.paddingBottom, padding?.paddingBottom);
  // With neither gap nor line the list gets no separator component at all.
  const has_separator = spacing?.wrapperStyle || spacing?.separatorStyle;
  return (
    <View ref={viewRef} style={wrapper} {...useSizingLayout(instance, viewRef)}>
      <SpacingContext value={spacing}>
        <ListElement
          instance={instance}
          isHorizontal={false}
          ItemSeparatorComponent={has_separator ? Separator : undefined}
          contentContainerStyle={{
            paddingLeft: padding?.paddingLeft,
            paddingRight: padding?.paddingRight,
            // A reversed list is drawn upside down.
            paddingTop: is_reversed ? bottom : top,
            paddingBottom: is_reversed ? top : bottom,
          }}
        />
      </SpacingContext>
    </View>
  );
}

/**
 * Without a safe area the own padding passes through untouched, even as a percentage. Otherwise
 * both are added, 20 and 12 to 32, and an own value that is no plain number, such as '10%', counts
 * as 0.
 */
const sum = (safe: number | undefined, own: Style['paddingTop']): Style['paddingTop'] =>
  safe === undefined ? own : safe + (Number(own) || 0);
