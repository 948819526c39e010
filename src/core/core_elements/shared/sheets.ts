/*
 * Declares the fields of a sheet, recognises sheets among elements, and turns a snap point into a
 * label or a height. A snap point's layout is either a preset, which stands for a percentage of
 * the screen, or says how to read the point's own value. Label and height both look presets up in
 * the same table, so a new preset there reaches both.
 */
import { DEFAULT_SNAP_POINT, SNAP_PRESETS_TO_VALUE } from '@/constants/mobile';
import type { ElementInstance } from '@/core/element_instance';
import { get_margin_properties } from '@/core/property_applications/margins';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { own } from '@/u/shared/k_object';
import { toTitleCase } from '@/u/shared/k_string';

const switch_in_style = { no_states: true, in_style: true };

/**
 * The margin fields come first, so a field below would replace one of the same name.
 */
export const sheet_field_names: Record<string, FieldRecord> = {
  ...get_margin_properties(),
  swipe_to_close: { default: true, ...switch_in_style },
  modality: { default: true, ...switch_in_style },
  backdrop_color: { default: 'rgba(0,0,0,0.1)', in_style: true },
  backdrop_blur: { default: 0, in_style: true },
  drag_handle: { default: true, ...switch_in_style },
  default_snap_value: switch_in_style,
  default_snap_layout: { default: DEFAULT_SNAP_POINT, ...switch_in_style },
  snap_points: { no_states: true },
  view_type: { default: 'scrollable', no_states: true },
};

/** Also of a reusable element that is one. */
export function is_sheet(element: GenericElement): boolean {
  const type = element.type();
  return (
    (type === 'CustomElement' ? element.get_static_property('element_type') : type) === 'Sheet'
  );
}

/** A height at which a sheet can stop. */
export interface SnapPoint {
  snap_id?: string;
  /** A preset, "percent", "pixel" or "fit_content". */
  snap_layout?: string;
  /** For "percent" and "pixel". */
  snap_value?: number;
}

/**
 * Undefined tells that the layout is no preset. Callers compare with undefined, so a preset of 0
 * would still count as one.
 */
const preset = (layout = ''): number | undefined => own(SNAP_PRESETS_TO_VALUE, layout);

export function snap_label({ snap_layout = '', snap_value }: SnapPoint): string {
  if (preset(snap_layout) !== undefined) return toTitleCase(snap_layout);
  if (snap_layout === 'fit_content') return 'Fit to content';
  // Any layout left over here is labelled in pixels, a missing one too.
  return snap_layout === 'percent' ? `${snap_value}%` : `${snap_value} px`;
}

/** In pixels, as the sheet's component has measured the screen and the content. */
export function snap_height(
  instance: ElementInstance,
  { snap_layout, snap_value }: SnapPoint,
): number | undefined {
  // Stays undefined as long as the content has no measured height.
  if (snap_layout === 'fit_content') return instance.state('content_height');
  // A percentage of 50 on a screen of 800 gives 400. Without a value it counts as 0.
  const percent = snap_layout === 'percent' ? (snap_value ?? 0) : preset(snap_layout);
  // Neither a percentage nor a preset: the value is already in pixels.
  if (percent === undefined) return snap_value;
  return ((instance.state('screen_height') ?? 0) * percent) / 100;
}
