/** @jsxImportSource solid-js */
import { type JSX, useContext } from 'solid-js';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { ButtonInternals, type ButtonProperties, buttonProperties } from './ButtonInternals';
import { createElement } from './createElement';
import { EditorContext } from './EditorContext';
import { ComponentStyle } from './properties';
import { placedStyling } from './styling';
import './SwipeActionComponent.css';

/** In the editor: a button behind an entry of a list. The entry tells its sides by their classes. */
function SwipeActionComponent(props: ButtonProperties): JSX.Element {
  const { instance } = props;
  // Optional, because there may be no editor around it; is_focused then stays false.
  const state = useContext(EditorContext)?.state;
  // The editor's state is looked up under the id of the parent entry and not the button's own, so
  // pointing at the entry is enough to mark the action behind it.
  const entry = instance.parent()?.element_id();
  // True while the entry is hovered or something within it is selected. It is a function so that
  // the class list follows the editor's state.
  const is_focused = () =>
    entry !== undefined &&
    (!!state?.hoverState[entry]?.hovered || !!state?.descendantSelected[entry]);
  const side: string = instance.get_static_property('swipe_action_side');
  // Without the border's parts: they would come back with the next change of the style.
  const style = (): JSX.CSSProperties =>
    Object.fromEntries(
      Object.entries(props.style).filter(([name]) => !/^border(?!.*radius)/.test(name)),
    );
  // The filter above drops names such as 'border-top-color' but lets 'border-top-left-radius'
  // through, so the button keeps its rounded corners. The border of 'none' is written after the
  // spread and also removes the browser's default one.
  return (
    <div class="overflow-container" classList={{ SwipeActionFocused: is_focused() }}>
      <button
        type="button"
        id={props.id}
        ref={props.ref}
        style={{ ...style(), border: 'none' }}
        classList={{
          'flex-aligned-button': true,
          'swipe-action-leading': side === 'leading',
          'swipe-action-trailing': side === 'trailing',
          ...props.classList,
        }}
      >
        <ButtonInternals {...props} />
      </button>
    </div>
  );
}

/**
 * The button is as high as its surroundings and as wide as its label, with no upper limit. The
 * empty strings leave the left offset and both minimums unset, since the order among the actions
 * places it and not a coordinate.
 */
const size = new ComponentStyle(
  (instance) => ({
    height: '100%',
    width: 'max-content',
    'max-width': 'none',
    order: evaluate_property(instance, 'order'),
    left: '',
    'min-height': '',
    'min-width': '',
  }),
  { noWaitVisible: true, outerPositioning: true },
);

/**
 * One call of buttonProperties supplies both the properties that ButtonInternals reads and the
 * matching styles. The size rules are listed last, after the general placement whose names they
 * repeat.
 */
export default createElement(SwipeActionComponent, undefined, (element) => {
  const { properties, styles } = buttonProperties(element);
  return { properties, styles: [...styles, ...placedStyling(element), size] };
});
