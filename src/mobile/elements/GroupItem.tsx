/*
 * Draws one cell of a list and connects it to the list through two contexts. GestureContext
 * supplies a callback that the cell calls with its own instance, and ShortListContext says whether
 * its height follows its content. Both are reset for the children, so that a cell nested deeper
 * doesn't report to this list. A cell with a fixed look can skip the component and its contexts
 * through draw_fixed.
 */
import { useCallback, useContext } from 'react';
import { opacity_style, padding_style } from '@/native/style_hooks';
import { fixed_look } from '../hooks/look';
import type { NativeComponent } from '../nativeComponentRegistry';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { draw_view, ElementView, element_look } from '../styles/element_look';
import { getContainerStyle, placement_style } from '../styles/layoutHooks';
import type { Style } from '../styles/rules';
import { GestureContext } from './GestureContext';
import { in_no_short_list, ShortListContext } from './ShortListContext';

const look = element_look(
  { get: getContainerStyle },
  padding_style,
  background_style,
  border_style,
  placement_style,
  opacity_style,
);

const lists_that_tell = ['ShortList', 'SelectableList'];
const as_high_as_content: Style = { height: 'auto' };

/** A cell of any list. What it holds knows nothing of the list around it. */
export const GroupItemElement: NativeComponent = ({ instance, children }) => {
  const gestures = useContext(GestureContext);
  const { hasShortListParent } = useContext(ShortListContext);
  // Binds the list's callback to this cell. It is handed on only where a list provides gestures,
  // and keeps its identity while neither the list's gestures nor the instance change.
  const tell_list = useCallback(() => gestures?.gestureCallback(instance), [gestures, instance]);
  return (
    <ElementView
      instance={instance}
      look={look}
      style={hasShortListParent && as_high_as_content}
      gestureCallback={gestures && tell_list}
      gestureType={gestures?.gestureType}
    >
      {gestures || hasShortListParent ? (
        <GestureContext value={undefined}>
          <ShortListContext value={in_no_short_list}>{children}</ShortListContext>
        </GestureContext>
      ) : (
        children
      )}
    </ElementView>
  );
};
GroupItemElement.looks = [look];
/** Where no list tells its cells anything through a context, a row needs no component. */
GroupItemElement.draw_fixed = (instance, draw_children, key) => {
  // A cell without a parent gets a type that matches neither list, and so may still be drawn
  // fixed.
  const list = instance.parent()?.element.type() ?? '';
  // Cells of the two listed types need the component, since draw_fixed reads no context. For them,
  // and where fixed_look finds nothing, the result is undefined instead of a view.
  const found = lists_that_tell.includes(list) ? undefined : fixed_look(instance, look);
  return found && draw_view(instance, found, { children: draw_children() }, key);
};
