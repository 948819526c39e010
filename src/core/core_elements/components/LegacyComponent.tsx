/** @jsxImportSource solid-js */
import $ from 'jquery';
import { createComponent, type JSX, useContext } from 'solid-js';
import { report_element } from '@/core/element_instance/report';
import { UnexpectedError } from '@/u/shared/errors';
import { make_container } from '@/web/containers';
import { link_node } from '@/web/instance/canvas';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { follow, onAfterMount } from './autorun_hooks';
import type { ComponentBuilder } from './createElement';
import { EditorContext } from './EditorContext';
import { id_in_editor } from './id_property';
import { layoutStyling } from './layout_styling';
import { collapses, follow_place } from './placing';

interface Properties {
  instance: WebElementInstance;
}

/** Stands in for the component of a type that has none: the node is made and filled by its hooks. */
export function LegacyComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const { element } = instance;
  const is_edited = instance.edit_mode();
  const fallback: ComponentBuilder | undefined = element.E.edit_fallback_component;
  // Only the editor draws the fallback; a running app goes on to the node made from the type's own
  // HTML.
  if (is_edited && fallback) return draw_fallback(instance, fallback);

  // An instance that already has a canvas keeps it, so drawing it again doesn't make a second
  // node.
  if (!instance.canvas) make_node(instance);
  const node = instance.drawn_node;
  const is_placed = element.added_to_container();
  onAfterMount(() => fill_node(instance, is_placed));
  // One that isn't placed by its container puts its node where it belongs, as into the body.
  if (!is_edited) return is_placed ? node?.[0] : document.createTextNode('');

  // The context must be read during setup. Without a wrapper from it, nothing is drawn in the
  // editor.
  const Wrapper = useContext(EditorContext)?.wrapper;
  const style = follow(() => style_in_editor(instance), {});
  return (
    Wrapper && (
      <Wrapper instance={instance} style={style()}>
        {node?.[0]}
      </Wrapper>
    )
  );
}
export default LegacyComponent;

function draw_fallback(instance: WebElementInstance, builder: ComponentBuilder): JSX.Element {
  // Inherits everything from the real element and shadows one method, so the builder adds no extra
  // wrapper while the element itself stays unchanged.
  const without_wrapper = Object.create(instance.element, {
    should_add_extra_wrapper: { value: () => false },
  });
  // An instance that is already drawn is left alone. Otherwise the skeleton is marked ready before
  // the canvas is initialized, the same order as in fill_node.
  onAfterMount(() => {
    if (instance.is_drawn) return;
    instance.mark_skeleton_ready();
    instance.initialize_canvas();
  });
  return createComponent(builder.buildComponent(without_wrapper), { instance });
}

/**
 * Throws for a type without get_html. This happens while rendering, outside the attempts of
 * fill_node, so it isn't reported there but reaches whoever renders the component.
 */
function make_node(instance: WebElementInstance): void {
  const type = instance.element.type();
  if (!instance.element.E.get_html)
    throw new UnexpectedError(`Web pages can't draw the type ${type}`);
  const is_edited = instance.edit_mode();
  const names = is_edited ? 'inner-element' : `kestro-element ${type}`;
  const node = $(instance.get_html()).addClass(names);
  if (is_edited) node.attr('id', id_in_editor(instance.element_id()));
  // Set before the two calls below, since they are given nothing but the instance to find the node
  // by.
  instance.canvas = node;
  link_node(instance);
  instance._observe_canvas();
}

/** Whatever fails, others that wait for the element go on. Gives what ends the work. */
function fill_node(instance: WebElementInstance, is_placed: boolean): () => void {
  const followed: { destroy(): void }[] = [];
  // Reports a failure and carries on. The work is split into two attempts, so an element that
  // couldn't be placed still gets its canvas initialized.
  const attempt = (step: () => void) => {
    try {
      step();
    } catch (failure) {
      report_element(instance.element, 'drawn', failure);
    }
  };
  attempt(() => {
    // A thumbnail leaves out the positioning of elements that their container doesn't place.
    if (!is_placed && !instance.thumbnail_mode()) instance.position_canvas();
    // Skipped when a skeleton exists already, so the children aren't created twice, and when there
    // are no children to hold.
    if (!instance.has_skeleton && instance.children.length) {
      instance.container = make_container(instance.element);
      instance.create_child_skeletons(instance.container);
    }
    // The editor only hides what is invisible at this moment. A running app follows the place from
    // now on, and those followers are what the returned function destroys.
    if (instance.edit_mode()) {
      if (!instance._is_visible_me) instance._hide_me();
    } else if (is_placed) followed.push(...follow_place(instance));
  });
  // Stands outside the attempts, like mark_children_drawn below, so it is reached even when a step
  // before it has failed.
  instance.mark_skeleton_ready();
  attempt(() => {
    if (!instance.is_drawn) instance.initialize_canvas();
  });
  instance.mark_children_drawn();
  return () => {
    for (const one of followed) one.destroy();
  };
}

/**
 * A z-index of null becomes undefined and is left out. An empty display leaves the choice to the
 * style sheets.
 */
const style_in_editor = (instance: WebElementInstance): JSX.CSSProperties => ({
  ...layoutStyling(instance),
  'z-index': instance.element.get_zindex() ?? undefined,
  display: collapses(instance) ? 'none' : '',
});
