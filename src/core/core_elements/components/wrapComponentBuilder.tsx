/** @jsxImportSource solid-js */
import { createComponent, type JSX, useContext } from 'solid-js';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_fitting_height } from '@/lang/evaluation/element_props';
import { follow } from './autorun_hooks';
import { type ComponentBuilder, createElement, type ElementProps } from './createElement';
import { EditorContext } from './EditorContext';

/** The component of a reusable element, given that of the type on which it is built. */
export function wrapComponentBuilder(base: ComponentBuilder): ComponentBuilder {
  const { component: Base, preCompute, listProperties } = base;

  /** The editor draws what is inside by itself. */
  function ReusableElement(props: ElementProps): JSX.Element {
    // Without an editor context, or with one that brings no component for the children, the base
    // is drawn with its props untouched.
    const Children = useContext(EditorContext)?.customElementChildrenComponent;
    if (!Children) return createComponent(Base, props);
    const style = follow(() => style_around_children(props.instance), {});
    return (
      <Base {...props} shouldAddWrapper={false} containerClass="" style={style()}>
        <Children {...props} />
      </Base>
    );
  }
  // The base's own preCompute and listProperties go along, so only the drawing differs from the
  // type it is built on.
  return createElement(ReusableElement, preCompute, listProperties);
}

function style_around_children(instance: ElementInstance): JSX.CSSProperties {
  if (!instance.get_static_property('overflow_scroll')) return {};
  const is_aligned = ['vert_alignment', 'horiz_alignment'].some((name) =>
    evaluate_property(instance, name),
  );
  // Full height needs both a height that fits the content and an alignment in at least one
  // direction; otherwise undefined leaves the height unset.
  const height = is_fitting_height(instance) && is_aligned ? '100%' : undefined;
  // Even a rotation by nothing counts as a transform in CSS, which makes this box the containing
  // block of fixed descendants.
  return { height, transform: 'rotate(0)' };
}
