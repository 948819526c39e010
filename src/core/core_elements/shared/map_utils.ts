import { SAMPLE_VALUE } from '@/constants/geolocation';
import type { ElementInstance } from '@/core/element_instance';
import { get_current_geographic_position } from '@/geolocation/current_position';
import {
  ensure_valid_location,
  from_address,
  type GeographicAddress,
} from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { is_test } from '@/shared/special_apps';
import { on_native_app } from '@/u/shared/run_environment';

export const DEFAULT_ZOOM = 10;
/** Pixels, in both directions. */
export const CUSTOM_IMAGE_MARKER_SIZE = 30;
export const DEFAULT_CENTER = SAMPLE_VALUE;

export interface ProcessedMarker {
  position: GeographicAddress;
  /** The thing, or the address, that the marker stands for. */
  kestro_object: AuthorValue;
  id?: string;
  kestro_marker_equals(other: AuthorValue): boolean;
  title?: string;
  /** Absent for the plain marker. */
  icon?: string;
  selected_icon: string | null;
}
/** By place, thing and icon: what looks the same on the map is one marker. */
export type ProcessedMarkers = Record<string, ProcessedMarker>;

export type MapInstance = ElementInstance & {
  /** The map has shown all its markers once; from then on it stays where the user moves it. */
  draw_the_list_once?: boolean;
};

/** The address that the value is, or stands for. */
export function getLocation(value: AuthorValue): GeographicAddress | undefined {
  const address = ktypes.get('geographic_address').cast(value);
  return ensure_valid_location(address, true) ?? undefined;
}

/** A place to show when nothing else gives one. */
export function getBackupCenter(use_current_position = false): GeographicAddress | undefined {
  const { app, native_bridge } = or_throw();
  if (!use_current_position || is_test(app().id())) return getLocation(DEFAULT_CENTER);
  const position = on_native_app()
    ? native_bridge.getCurrentLocationIfPermitted()
    : get_current_geographic_position();
  return getLocation(position) ?? getLocation(DEFAULT_CENTER);
}

interface CenterAndZoom {
  center: GeographicAddress | undefined;
  /** None where the map fits itself to its markers. */
  zoom: number | null;
  /** The map moves there, wherever it is. */
  recenter_ui: boolean;
}

export function getCenterAndZoom(instance: MapInstance): CenterAndZoom {
  if (instance.state('manual_setting') === true) {
    return {
      center: getLocation(instance.state('center')) ?? getBackupCenter(),
      zoom: instance.state('initial_zoom'),
      recenter_ui: true,
    };
  }
  const marker_type = evaluate_property(instance, 'marker_type');
  const backup = () => getBackupCenter(marker_type === 'none' || instance.edit_mode());
  if (marker_type !== 'list') {
    return {
      center: getLocation(instance.state('marker_data')) ?? backup(),
      zoom: instance.get_static_property('initial_zoom'),
      recenter_ui: true,
    };
  }
  const markers: ProcessedMarkers = instance.state('processed_markers') ?? {};
  const [first, second] = Object.values(markers);
  if (!first) {
    return { center: backup(), zoom: DEFAULT_ZOOM, recenter_ui: !instance.draw_the_list_once };
  }
  const { lat, lng } = first.position;
  return {
    center: from_address({ lat, lng }),
    zoom: second ? null : DEFAULT_ZOOM,
    recenter_ui: !second,
  };
}
