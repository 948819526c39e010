/** @jsxImportSource solid-js */
import './SheetComponent.css';
import $ from 'jquery';
import { type JSX, onMount, Show } from 'solid-js';
import { SNAP_PRESETS_TO_VALUE } from '@/constants/mobile';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { own } from '@/u/shared/k_object';
import { holds_one_list } from '../shared/view_types';
import { BodyPortal } from './BodyPortal';
import { ChildWrapper, type ContainerProperties, containerProperties } from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import type { StyleRecord } from './css_text';
import { with_dashes } from './css_text';
import { containerLayoutStyling } from './layout_styling';
import { ComponentProperty, ComponentStyle } from './properties';
import { basicStyling } from './styling';

/**
 * Both strings serve twice: as the selector of a ComponentStyle and as the key under which the
 * component finds the result in childStyles. The two uses must match exactly, leading space
 * included, or the node is left without its style.
 */
const BACKDROP = ' .sheet-backdrop';
const CONTENT = ' .sheet';

type Properties = ElementProps & ContainerProperties & { dragHandle: boolean };

/** In the editor: a sheet as high as a phone first shows it, and what lies behind it. */
function SheetComponent(props: Properties): JSX.Element {
  const { instance } = props;
  // Keeps the backdrop as a jQuery object in the instance's state under 'greyout'. The mount step
  // reads it back from there, so the ref has to run first.
  const backdrop = (node: HTMLElement) => instance.state('greyout', $(node));
  onMount(() => {
    // The backdrop starts out hidden, except in a style preview, where it is left showing.
    if (!instance.is_style_preview()) instance.state('greyout').css('display', 'none');
  });
  // What it holds has the padding.
  const panel = (): JSX.CSSProperties =>
    Object.fromEntries(
      Object.entries(props.style).filter(
        ([name]) => !name.startsWith('padding') && name !== 'justify-content',
      ),
    );
  // The backdrop goes through BodyPortal and so isn't a child of the sheet's own div. Within that
  // div, the handle stands beside the padded content and not in it, so the content's padding
  // doesn't move it.
  return (
    <>
      <BodyPortal>
        <div ref={backdrop} class="sheet-backdrop" style={props.childStyles[BACKDROP]} />
      </BodyPortal>
      <div id={props.id} ref={props.ref} style={panel()} classList={props.classList}>
        <Show when={props.dragHandle}>
          <div class="drag-handle-wrapper">
            <div class="drag-handle" />
          </div>
        </Show>
        <div class={`sheet ${props.containerClass ?? ''}`} style={props.childStyles[CONTENT]}>
          <ChildWrapper {...props} />
        </div>
      </div>
    </>
  );
}

/**
 * Only a background style of 'none' makes the panel transparent; every other style uses the plain
 * background colour. A sheet that holds just one list also lets its content overflow visibly.
 */
const panel_color = new ComponentStyle((instance) => ({
  'background-color':
    evaluate_property(instance, 'background_style') === 'none'
      ? 'transparent'
      : evaluate_property(instance, 'bgcolor'),
  ...(holds_one_list(instance.element) && { overflow: 'visible' }),
}));

/**
 * A named preset wins and becomes a percentage. Otherwise 'pixel' and 'percent' use the stored
 * value, or 300px and 25% when it is missing: 'pixel' with 420 gives 420px. Any other layout, an
 * unset one included, is as high as its content. A stored 0 counts as a value, since only null and
 * undefined fall back.
 */
function panel_height(instance: ElementInstance): string {
  const layout: string = evaluate_property(instance, 'default_snap_layout') ?? '';
  const preset = own(SNAP_PRESETS_TO_VALUE as Record<string, number>, layout);
  if (preset) return `${preset}%`;
  const value = evaluate_property(instance, 'default_snap_value') ?? undefined;
  if (layout === 'pixel') return `${value ?? 300}px`;
  return layout === 'percent' ? `${value ?? 25}%` : 'max-content';
}

/**
 * The width is that of the root instance, or 0px while it has none. The minimum beats a smaller
 * height: a 'pixel' layout with 120 asks for 120px but is shown 200px high.
 */
const panel_size = new ComponentStyle(
  (instance) => ({
    width: `${instance.root_instance().current_width() ?? 0}px`,
    height: panel_height(instance),
    'min-height': '200px',
  }),
  { outerPositioning: true },
);

/**
 * A sheet without modality keeps its backdrop element at full size and only makes it transparent.
 * With modality but no colour set, it is a tenth of full black.
 */
const behind = new ComponentStyle(
  (instance) => ({
    width: '100%',
    height: '100%',
    position: 'absolute',
    top: 0,
    'background-color': evaluate_property(instance, 'modality')
      ? (evaluate_property(instance, 'backdrop_color') ?? 'rgba(0, 0, 0, 0.1)')
      : 'transparent',
  }),
  { selector: BACKDROP },
);

/**
 * The order of the spreads matters: the four paddings replace any of the same name from the
 * container's layout, and the 'max-content' height of a fitting sheet comes last so that no
 * earlier height overrides it.
 */
function content_box(instance: ElementInstance): StyleRecord {
  const fits = evaluate_property(instance, 'default_snap_layout') === 'fit_content';
  const paddings = ['top', 'right', 'bottom', 'left'].map((side) => [
    `padding-${side}`,
    `${evaluate_property(instance, `padding_${side}`) ?? 0}px`,
  ]);
  return {
    ...with_dashes(containerLayoutStyling(instance)),
    ...Object.fromEntries(paddings),
    ...(fits && { height: 'max-content' }),
  };
}

/**
 * The second argument works out shouldAddWrapper, which the third then receives for
 * containerProperties. The drag handle has true as its fallback, so it is drawn unless the
 * property says otherwise.
 */
export const sheetComponent = createElement(
  SheetComponent,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: {
      ...containerProperties(shouldAddWrapper),
      dragHandle: new ComponentProperty((instance) => evaluate_property(instance, 'drag_handle'), {
        fallback: true,
      }),
    },
    styles: [
      ...basicStyling(element),
      panel_color,
      panel_size,
      behind,
      new ComponentStyle(content_box, { selector: CONTENT }),
    ],
  }),
);
