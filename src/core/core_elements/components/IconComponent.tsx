/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { type Icon, parse_icon } from '@/constants/icon_sets';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_pressed } from '../shared/pressable';
import { createElement, type ElementProps } from './createElement';
import { defaultEventHandlers } from './event_handlers';
import { IconItemComponent } from './IconItemComponent';
import './ButtonInternals.css';
import './IconComponent.css';
import { ComponentProperty, ComponentStyle } from './properties';
import { placedStyling } from './styling';

/**
 * tabIndex is either -1, for a disabled button, or undefined, which leaves the button in the
 * normal tab order.
 */
interface Properties extends ElementProps {
  icon?: Icon;
  spin?: boolean;
  tabIndex?: -1;
}

/** A button, so that it takes the focus and the keys of one. Where a press does nothing, people pass it by. */
function IconComponent(props: Properties): JSX.Element {
  const { element } = props.instance;
  // What has an id may be pressed for a script of the author's.
  const is_button = () => !!props.id || is_pressed(element);
  const ref = (node: HTMLElement) => {
    props.ref(node);
    defaultEventHandlers(node, () => props.instance);
  };
  // An icon that can't be pressed gets tabindex -1 and aria-hidden, so neither the tab key nor a
  // screen reader stops at it. A disabled one that could be pressed also gets -1, through
  // props.tabIndex, but is still announced. display comes before the spread, so props.style can
  // replace it, for example with none.
  return (
    <button
      type="button"
      id={props.id}
      ref={ref}
      tabindex={is_button() ? props.tabIndex : -1}
      aria-hidden={is_button() ? undefined : true}
      aria-label={element.json.text('name') ?? undefined}
      style={{ display: 'flex', ...props.style }}
      classList={{ ...props.classList, 'fa-spin': !!props.spin }}
    >
      <IconItemComponent icon={props.icon} />
    </button>
  );
}

/**
 * Colours the box alone; the icon inside takes it over as its text colour.
 */
const colour = new ComponentStyle((instance) => ({
  color: evaluate_property(instance, 'icon_color'),
}));

/**
 * Only a button_disabled of exactly true takes the icon out of the tab order. A value that is
 * still undefined leaves it in.
 */
export default createElement(IconComponent, undefined, (element) => ({
  properties: {
    icon: new ComponentProperty((instance) => parse_icon(evaluate_property(instance, 'icon'))),
    spin: new ComponentProperty((instance) => evaluate_property(instance, 'spin_icon')),
    tabIndex: new ComponentProperty((instance) =>
      evaluate_property(instance, 'button_disabled') === true ? -1 : undefined,
    ),
  },
  styles: [colour, ...placedStyling(element)],
}));
