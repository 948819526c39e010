/** @jsxImportSource solid-js */
import { type JSX, children as resolve, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { ContainerBox } from './ContainerBox';
import type { ContainerProperties } from './container_wrappers';
import type { ElementProps } from './createElement';
import { EditorContext } from './EditorContext';
import { list_part, places } from './list_parts';

type Side = 'leading' | 'trailing';

/** The node of an action, or what the editor puts around it. */
const lies_at = (side: Side, node: Element): boolean => {
  const name = `.swipe-action-${side}`;
  return node.matches(name) || node.querySelector(name) !== null;
};

/** In the editor: an entry of a phone's list, with the buttons that a swipe uncovers on either side. */
function VerticalListItemComponent(props: ElementProps & ContainerProperties): JSX.Element {
  const Swiped = useContext(EditorContext)?.swipeActionContainerComponent;
  const nodes = resolve(() => props.children);
  const elements = () => nodes.toArray().filter((node) => node instanceof Element);
  const own = () =>
    elements().filter((node) => !lies_at('leading', node) && !lies_at('trailing', node));
  const beside = (side: Side) =>
    Swiped && (
      <Dynamic component={Swiped} side={side} instance={props.instance} id={props.id}>
        {elements().filter((node) => lies_at(side, node))}
      </Dynamic>
    );
  return (
    <>
      {beside('leading')}
      <ContainerBox {...props}>{own()}</ContainerBox>
      {beside('trailing')}
    </>
  );
}

export default list_part(VerticalListItemComponent, places.VerticalListItem);
