/** @jsxImportSource solid-js */
import { type JSX, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { onAfterMount } from './autorun_hooks';
import { type ContainerProperties, containerProperties } from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { EditorContext } from './EditorContext';
import { getItemGap } from './list_separators';
import { placedStyling } from './styling';

/** In the editor: cards in a row, which scrolls sideways on a phone. */
function HorizontalListComponent(props: ElementProps & ContainerProperties): JSX.Element {
  const { instance } = props;
  // The children are reported as drawn only once the box that holds them is mounted.
  onAfterMount(() => instance.mark_children_drawn());
  // Solid finds a context through the component being set up, so this has to be read here and not
  // in a later callback. In a running app it stays undefined and no copies are drawn.
  const repeat = instance.edit_mode() ? useContext(EditorContext)?.editRepeatingList : undefined;
  // The first child is the card that gets repeated. In an empty list it is undefined, which the
  // order below allows for.
  const card = () => instance.children[0];
  // overflow and flex-wrap follow the spread, so they win over the same keys in props.style.
  return (
    <div
      id={props.id}
      ref={props.ref}
      style={{ ...props.style, overflow: 'hidden', 'flex-wrap': 'nowrap' }}
      classList={{ ...props.classList, [props.containerClass ?? '']: true }}
    >
      {props.children}
      {repeat && (
        <Dynamic
          component={repeat}
          toCopyInstance={card()}
          itemGap={getItemGap(instance)}
          order={card()?.get_static_property('order')}
          isHorizontal
        />
      )}
    </div>
  );
}

export default createElement(HorizontalListComponent, undefined, (element) => ({
  properties: containerProperties(false),
  styles: placedStyling(element),
}));
