/** @jsxImportSource solid-js */
import { createEffect, createSignal, type JSX, Show } from 'solid-js';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_fitting_height } from '@/lang/evaluation/element_props';
import { type Crop, crop_css, fit_of } from '@/web/elements/picture_fit';
import { picture_loader } from '@/web/elements/picture_loading';
import { transparent_1px_image } from '@/web/pictures';
import { has_static_source } from '../image';
import { ASPECT_RATIO, aspect_ratio_box } from './aspect_ratio';
import { createWatcher } from './autorun_hooks';
import './ImageComponent.css';
import { createElement, type ElementProps } from './createElement';
import type { StyleRecord } from './css_text';
import { defaultEventHandlers } from './event_handlers';
import { ComponentProperty, ComponentStyle } from './properties';
import { placedStyling } from './styling';

/**
 * Serves both as the selector of the styles for the inner picture and as their key in childStyles,
 * so the two have to stay equal. The leading space makes it a descendant of the box.
 */
const IMAGE = ' img';

/**
 * Settled once per element and given to the component as well as to fit(), so that loading and
 * styling go by the same answers.
 */
interface Computed {
  isStatic: boolean;
  useAspectRatio: boolean;
}

interface Properties extends ElementProps, Computed {
  altTag?: string;
  src?: string;
  cropData?: Crop;
  editorPreviewImage?: string;
}

function ImageComponent(props: Properties): JSX.Element {
  const { instance, isStatic, useAspectRatio } = props;
  // A transparent pixel stands in until the loader hands over an address, so the img has a valid
  // src from the start.
  const [address, show] = createSignal(transparent_1px_image());
  const [is_hidden, hide] = createSignal(false);
  // Showing a picture also undoes an earlier hide(true); otherwise a picture that follows a hidden
  // one would stay invisible.
  const show_picture = (address: string) => {
    show(address);
    hide(false);
  };
  const { load } = picture_loader(instance, show_picture, () => hide(true));

  const width = createWatcher(() => instance.current_width() as number);
  const height = createWatcher(() => instance.current_height() as number);
  const fits_height = createWatcher(() => is_fitting_height(instance));
  // A running app uses src as it is. The editor prefers the preview image, then a static src; for
  // a dynamic src without a preview it gives undefined, which the effect below passes on as
  // nothing to load.
  const source = () => {
    if (instance.run_mode() || !props.src) return props.src;
    // Where the picture comes from is known to the running app alone.
    return props.editorPreviewImage ?? (isStatic ? props.src : undefined);
  };
  // True when the box takes its height from the picture. A static source or a fixed aspect ratio
  // rules that out, whatever fits_height says.
  const grows = () => !isStatic && !useAspectRatio && !!fits_height();
  // Runs again whenever the source or a measure it has read changes. A growing picture is asked
  // for by width alone, as its height isn't known before it arrives. Any other needs both: at
  // width 300 and height 0 nothing is loaded, and once the height becomes 200 the call is
  // load(source, 300, 200).
  createEffect(() => {
    if (!source()) return load(undefined);
    // Without a width the whole picture would come, and then a smaller one.
    if (!width() || fits_height() === undefined) return;
    if (grows()) load(source(), width());
    else if (height()) load(source(), width(), height());
  });

  const ref = (node: HTMLElement) => {
    props.ref(node);
    defaultEventHandlers(node, () => instance);
  };
  const image_style = () => {
    // A copy, because the lines below change it and childStyles belongs to the caller.
    const style = { ...props.childStyles[IMAGE] };
    if (isStatic && props.cropData) {
      // Worked out in pixels because a percentage margin in CSS refers to the width of the
      // container. With a top_offset of -0.25 and a height of 200 it is -50px.
      style['margin-top'] = `${props.cropData.top_offset * (height() ?? 0)}px`;
    }
    // visibility keeps the room of the picture, so the layout around it doesn't jump.
    if (is_hidden()) style.visibility = 'hidden';
    // A single pixel would grow to a square.
    if (grows() && address() === transparent_1px_image()) style.height = '0px';
    return style;
  };
  return (
    <div id={props.id} ref={ref} style={props.style} classList={props.classList}>
      <Show when={useAspectRatio}>
        <div class="aspect-ratio" style={props.childStyles[ASPECT_RATIO]} />
      </Show>
      <img src={address()} alt={props.altTag ?? ''} style={image_style()} />
    </div>
  );
}

const filled_box = {
  top: '0px',
  left: '0px',
  display: 'block',
  width: '100%',
  height: '100%',
};

/**
 * A crop, read for static sources only, settles everything by itself, and its own values override
 * those of filled_box. Without one, a box with a height of its own is filled by an absolutely
 * placed picture. Otherwise the picture stays in the flow with height auto and pushes the box
 * open: 600 by 400 shown 300 wide makes it 200 high.
 */
function fit(instance: ElementInstance, { isStatic, useAspectRatio }: Computed): StyleRecord {
  const crop: Crop | undefined = isStatic ? evaluate_property(instance, 'crop_data') : undefined;
  if (crop) return { ...filled_box, position: 'absolute', ...crop_css(crop) };
  const has_own_height = isStatic || useAspectRatio || !is_fitting_height(instance);
  return {
    ...filled_box,
    'object-fit': fit_of(evaluate_property(instance, 'stretch_or_rescale')),
    ...(has_own_height ? { position: 'absolute' } : { position: 'relative', height: 'auto' }),
  };
}

/**
 * With four_border_style on, no common radius is set here. A missing roundness counts as 0px.
 */
const rounding = new ComponentStyle(
  (instance) =>
    evaluate_property(instance, 'four_border_style')
      ? {}
      : { 'border-radius': `${evaluate_property(instance, 'border_roundness') ?? 0}px` },
  { selector: IMAGE },
);

export default createElement(
  ImageComponent,
  (element: GenericElement): Computed => ({
    isStatic: has_static_source(element),
    useAspectRatio: element.has_fixed_aspect_ratio(),
  }),
  (element, computed) => {
    const follow = (name: string) =>
      new ComponentProperty((instance) => evaluate_property(instance, name));
    return {
      properties: {
        altTag: follow('alt_tag'),
        src: follow('src'),
        cropData: follow('crop_data'),
        editorPreviewImage: follow('editor_preview_image'),
      },
      styles: [
        new ComponentStyle((instance) => fit(instance, computed), { selector: IMAGE }),
        rounding,
        aspect_ratio_box,
        ...placedStyling(element),
      ],
    };
  },
);
