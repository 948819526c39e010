/*
 * Wraps the initialize of an element type, so that its instances get their styles, transitions,
 * events and first visibility. The wrapper runs the type's own initialization first, then
 * branches: running pages get handlers, transformers and transitions, while the editor gets margin
 * tracking. Following the looks is put off until the instance is used, and hiding until its first
 * draw.
 */
import { defaultEventHandlers } from '@/core/core_elements/components/event_handlers';
import { follow_application } from '@/core/core_elements/components/node_applications';
import {
  get_transition_styling,
  transition_style,
} from '@/core/core_elements/components/transitions';
import { run_transformers } from '@/core/core_elements/core_elements_utilities/element_transformer';
import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import { writes_styles } from '@/core/core_elements/core_elements_utilities/web_layer';
import { get_element_modifications } from '@/core/core_elements/legacy/responsive_v0/element_modifications';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { wait_for_use } from '../instance/showing';
import { add_transition, type TransitionCollector } from '../instance/transitions';
import type { WebElementInstance } from '../instance/WebElementInstance';
import { do_add_an_invisible_div_on_the_top } from './invisible_layer';
import { initialize_by_layout, route_hooks } from './routers';

/** Adds to a type what its elements do on a web page when hooks draw them, and not a component. */
export function complete_type(definition: ElementDefinition): void {
  const older_forms = get_element_modifications(definition.plugin_name ?? '');
  // Taken before the property is replaced below; read later, it would be the wrapper, which would
  // then call itself.
  const { initialize } = definition;
  route_hooks(definition, older_forms);
  definition.initialize = (instance) => {
    initialize_by_layout(instance, definition, initialize, older_forms?.initialize);
    const runs = instance.run_mode();
    if (instance.edit_mode()) keep_within_margins(instance);
    // The styles are followed before transitions are prepared, and move_looks defers writing them
    // once more.
    wait_for_use(instance, () => {
      follow_looks(instance);
      if (runs) move_looks(instance);
    });
    if (runs) {
      if (definition.change_cursor_style_if_clickable) show_whether_clickable(instance);
      // The node is checked because an instance may have none after initialization.
      if (instance.drawn_node?.[0]) defaultEventHandlers(instance.drawn_node[0], () => instance);
      run_transformers(instance);
    } else if (definition.add_an_invisible_div_on_the_top) {
      do_add_an_invisible_div_on_the_top(instance);
    }
    if (definition.always_visible) show_node(instance);
    if (!definition.starts_hidden) instance.wait_for_first_draw(() => hide_from_start(instance));
  };
}

/** Nearly all show already. To ask the browser would have it style the page for each of them. */
function show_node({ drawn_node }: WebElementInstance): void {
  if (drawn_node?.[0]?.style.display === 'none') drawn_node.show();
}

/** Until it was drawn there was nothing to hide. */
function hide_from_start(instance: WebElementInstance): void {
  if (!instance._is_visible_me && instance._has_been_hidden === null) instance.do_hide();
}

/** A margin that grows in the editor moves the element. */
function keep_within_margins(instance: WebElementInstance): void {
  const { element } = instance;
  for (const side of ['top', 'left']) {
    // The first call brings the margin as it is and must not move anything. After that, with top
    // at 10, a margin_top of 15 sets top to 15, while one of 5 leaves it alone.
    let is_first = true;
    on_property_change(instance, `margin_${side}`, (margin) => {
      if (!is_first && instance.get_static_property(side) < margin) {
        element.set_property(side, margin);
        element.commit_merge();
      }
      is_first = false;
    });
  }
}

/**
 * Shared by follow_looks and move_looks, so that transitions are collected for the same
 * applications whose styles are followed.
 */
const applications_of = ({ element }: WebElementInstance) =>
  element.get_property_applications().filter(writes_styles);

function follow_looks(instance: WebElementInstance): void {
  for (const application of applications_of(instance)) follow_application(application, instance);
}

/** A moment later, so that the first values don't move. */
function move_looks(instance: WebElementInstance): void {
  const { element, drawn_node } = instance;
  if (!element.has_transitions()) return;
  const collector: TransitionCollector = {};
  for (const application of applications_of(instance)) {
    const { sel_fn } = application;
    // An application with a selector styles nodes inside the element, so its transition belongs on
    // those and not on the outer node.
    const target = sel_fn ? drawn_node?.find(sel_fn) : drawn_node;
    add_transition(collector, target, get_transition_styling(application, element));
  }
  // Has to come before the deferred step, which reads whatever the collector holds by then.
  instance.get_transition_css(collector);
  instance._set_immediate(() => {
    for (const { target, css_prop = '' } of Object.values(collector)) {
      target?.css(transition_style([css_prop]));
    }
  });
}

function show_whether_clickable(instance: WebElementInstance): void {
  const canvas = instance.drawn_node;
  // Without a click workflow the element gets neither a pointer nor a place in the tab order.
  if (!instance.element.get_related_workflows('ButtonClicked').to_array().length) return;
  register_tab_index_listener(instance, (index) => canvas?.attr('tabindex', index));
  instance.wait_for_visible_lite(() =>
    on_property_change(instance, 'button_disabled', (is_disabled) => {
      canvas?.css('cursor', is_disabled ? 'default' : 'pointer');
      if (!canvas?.is('button')) return;
      // A disabled button leaves the tab order with -1. Enabled again, it gets the index from its
      // state, or null, with which jQuery removes the attribute.
      canvas.attr('tabindex', is_disabled ? -1 : (instance.state('tab_index') ?? null));
    }),
  );
}
