/*
 * Draws a horizontal list inside a view that carries the background, border and placement. The
 * padding goes to the list's content instead of the outer view, so it scrolls along with the
 * cards. The gap travels by context to Separator, which the list makes by itself without passing
 * it a width.
 */
import { createContext, useContext } from 'react';
import { View } from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import { getPaddingStyle, opacity_style } from '@/native/style_hooks';
import { useLook } from '../hooks/look';
import type { NativeComponent } from '../nativeComponentRegistry';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import { ListElement } from './List';
import { get_gap } from './list_frames';

const look = element_look(background_style, placement_style, border_style, opacity_style, {
  get: () => ({ flexDirection: 'row' }),
});

const get_content_look = (instance: ElementInstance) => ({
  padding: getPaddingStyle(instance),
  gap: { width: get_gap(instance) },
});

const GapContext = createContext({});

/**
 * Defined once at module level: a component made inside the draw would be a new type each time,
 * and every separator would be mounted again.
 */
export const Separator = () => <View style={useContext(GapContext)} />;

/** Cards in a row, among the other elements of a view. */
export const HorizontalListElement: NativeComponent = ({ instance }) => {
  // Without a look the separators get an empty style, and the padding stays undefined, for which
  // ListElement has its own default.
  const { padding, gap = {} } = useLook(instance, get_content_look) ?? {};
  return (
    <ElementView instance={instance} look={look}>
      <GapContext value={gap}>
        <ListElement
          instance={instance}
          isHorizontal
          ItemSeparatorComponent={Separator}
          contentContainerStyle={padding}
        />
      </GapContext>
    </ElementView>
  );
};
HorizontalListElement.looks = [look, get_content_look];
