/*
 * Draws a map element and keeps the map and the instance's state in step. Nothing is mounted until
 * useMapKey agrees and getCenterAndZoom has given a center, which becomes the initial camera. From
 * then on an autorun gives orders to the mounted map through its ref, either moving the camera or
 * fitting it to the markers. find_markers serves both that fitting and the drawn markers. In the
 * other direction, a finished move of the map writes the center and zoom to the state, and a press
 * on a marker runs a workflow.
 */
import { useEffect, useRef, useState } from 'react';
import { Platform, StyleSheet } from 'react-native';
import type { Camera, MapType, Region } from 'react-native-maps';
import { run_element_workflow_if_debugger_allow } from '@/core/core_elements/core_elements_utilities/element_workflows';
import {
  DEFAULT_ZOOM,
  getCenterAndZoom,
  getLocation,
  type MapInstance,
  type ProcessedMarkers,
} from '@/core/core_elements/shared/map_utils';
import { from_address } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { error, owner_error } from '@/logger';
import { opacity_style, padding_style, shadow_style } from '@/native/style_hooks';
import { GoogleMapView, Marker, type ShownMap } from '@/platform/maps';
import { autorun } from '@/u/shared/async/autorun';
import { ensure_kestro_error } from '@/u/shared/errors';
import { getEnvironment } from '../environment';
import { useProperties, useWatcher } from '../hooks/watchers';
import { ownerError, setGoogleMapsKey } from '../native_host';
import type { NativeComponent } from '../nativeComponentRegistry';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import { AspectRatioHelper } from './AspectRatioHelper';
import { type DrawnMarker, ImageMarker, mapMarkerProps } from './ImageMarker';
import { frame_style } from './Shape';

const look = element_look(
  frame_style,
  border_style,
  padding_style,
  placement_style,
  opacity_style,
  shadow_style,
);

/**
 * Keys are values of the map_type property. A value that isn't listed is drawn as 'standard'.
 */
const map_types = new Map<string, MapType>([
  ['ROADMAP', 'standard'],
  ['SATELLITE', 'satellite'],
  ['HYBRID', 'hybrid'],
  ['TERRAIN', 'terrain'],
]);

/** Points around the markers that a map is fitted to. */
const FIT_PADDING = { top: 40, right: 40, bottom: 40, left: 40 };

export const GoogleMapElement: NativeComponent = ({ instance }: { instance: MapInstance }) => {
  const map = useRef<ShownMap>(null);
  const has_key = useMapKey();
  const markers = useWatcher(() => find_markers(instance), [instance]);
  // Stays undefined until a center is known, which holds back the map, since initialCamera counts
  // only when the map is made.
  const [first_camera, set_first_camera] = useState<Camera>();
  const [map_type, can_move, shows_user] = useProperties(instance, [
    'map_type',
    'allow_zoom_drag',
    'show_user_location',
  ]);

  // Until then a phone's map takes no orders.
  const [is_ready, set_ready] = useState(false);
  // Runs in two rounds. The first only sets the first camera, which lets the map be mounted;
  // onMapReady then flips is_ready, the old autorun is destroyed and a new one may give orders to
  // the map.
  useEffect(() => {
    if (!has_key) return undefined;
    const following = autorun(() => {
      const { center, zoom, recenter_ui } = getCenterAndZoom(instance);
      if (!center) return;
      // Heading and pitch are left out here, so that a later animateCamera doesn't turn or tilt
      // the map back. A zoom of 0 is kept, as only null and undefined give way to the default.
      const camera = {
        center: { latitude: center.lat, longitude: center.lng },
        zoom: zoom ?? DEFAULT_ZOOM,
        altitude: 0,
      };
      // The updater keeps whatever camera came first. Later centers reach the map through
      // animateCamera and not through this state.
      set_first_camera((first) => first ?? { ...camera, heading: 0, pitch: 0 });
      if (!is_ready) return;
      // Recentering wins over fitting. Fitting to the markers happens only while
      // draw_the_list_once is unset and manual_setting is off.
      if (recenter_ui) map.current?.animateCamera(camera);
      else if (!instance.draw_the_list_once && !evaluate_property(instance, 'manual_setting')) {
        // Markers are found afresh here, because the `markers` of the draw aren't among the
        // effect's dependencies and could be out of date.
        const places = find_markers(instance).map((marker) => mapMarkerProps(marker).coordinate);
        // An Android phone closes the app when it is to show no place at all.
        if (!places.length) return;
        // Kept on the instance, so mounting the map again for the same instance doesn't fit it a
        // second time. It is set only after the check for places: a run that finds no markers
        // leaves the fitting open for a later run that finds some.
        instance.draw_the_list_once = true;
        map.current?.fitToCoordinates(places, { edgePadding: FIT_PADDING, animated: false });
      }
    });
    return () => following.destroy();
  }, [has_key, is_ready, instance]);

  // The center is written at once, the zoom only when the map has answered with its camera. A
  // camera without a zoom gives null, and a failed answer is logged and leaves zoom_level as it
  // was.
  function tell_place({ latitude: lat, longitude: lng }: Region): void {
    instance.state('map_center_address', from_address({ lat, lng }));
    map.current?.getCamera().then(
      (camera) => instance.state('zoom_level', camera.zoom ?? null),
      (failure) => error(ensure_kestro_error(failure)),
    );
  }
  return (
    <ElementView instance={instance} look={look} onLayout={() => {}}>
      {has_key && first_camera && (
        <GoogleMapView
          ref={map}
          style={[styles.map, StyleSheet.absoluteFill]}
          mapType={map_types.get(map_type) ?? 'standard'}
          initialCamera={first_camera}
          zoomEnabled={!!can_move}
          pitchEnabled={!!can_move}
          rotateEnabled={!!can_move}
          scrollEnabled={!!can_move}
          showsUserLocation={!!shows_user}
          onMapReady={() => set_ready(true)}
          onRegionChangeComplete={tell_place}
        >
          {markers?.map((marker) =>
            marker.iconUrl ? (
              <ImageMarker key={marker.key} uri={marker.iconUrl} data={marker} useGoogleMaps />
            ) : (
              <Marker key={marker.key} {...mapMarkerProps(marker)} />
            ),
          )}
        </GoogleMapView>
      )}
      <AspectRatioHelper instance={instance} />
    </ElementView>
  );
};
GoogleMapElement.looks = [look];

/**
 * Gives no marker for 'none', at most one for 'single', and for any other type one per entry of
 * processed_markers that has a position. Missing positions are dropped here, so callers may read
 * `position` without a check.
 */
function find_markers(instance: MapInstance): DrawnMarker[] {
  const read = (name: string): AuthorValue => evaluate_property(instance, name);
  // `before` runs ahead of the workflow, so that the workflow already finds the pressed marker in
  // currently_selected_marker.
  const tell_press = (before?: () => void): DrawnMarker['onPress'] => {
    return (event) => {
      event.stopPropagation();
      event.preventDefault();
      before?.();
      run_element_workflow_if_debugger_allow(instance, 'MapMarkerClicked');
    };
  };
  const type = read('marker_type');
  if (type === 'none') return [];
  if (type === 'single') {
    const position = getLocation(instance.state('marker_data'));
    if (!position) return [];
    // The icon property is evaluated only where the static switch is exactly true. Otherwise
    // iconUrl stays undefined and the map's own pin is drawn.
    const has_icon = instance.get_static_property('use_customized_marker_icon') === true;
    const iconUrl = has_icon ? read('custom_marker_icon') : undefined;
    return [{ key: 'single', position, iconUrl, onPress: tell_press() }];
  }
  const selected = instance.state('currently_selected_marker');
  const processed: ProcessedMarkers = instance.state('processed_markers') ?? {};
  return Object.entries(processed).flatMap(([key, marker]) => {
    const { position, title, kestro_object } = marker;
    if (!position) return [];
    const is_selected = marker.kestro_marker_equals(selected);
    return {
      key,
      position,
      title,
      iconUrl: address_of(is_selected ? marker.selected_icon : marker.icon),
      onPress: tell_press(() => instance.state('currently_selected_marker', kestro_object)),
    };
  });
}

/**
 * An icon may be a text or an object with a url. Null, or an object without a url, ends as
 * undefined, which selects the plain Marker over ImageMarker.
 */
const address_of = (icon: AuthorValue): string | undefined =>
  (typeof icon === 'string' ? icon : icon?.url) || undefined;

/** An iPhone's map gets its key from the app; on Android the built app has it. */
function useMapKey(): boolean {
  const setting = (name: 'google_map_ios_key' | 'google_map_android_key'): string | undefined =>
    or_throw().app().get_public_setting(`general_keys.${name}`);
  const ios_key = setting('google_map_ios_key');
  // Platforms other than iOS start out ready, so for them the effect below does no more than check
  // for a missing key.
  const [is_ready, set_ready] = useState(Platform.OS !== 'ios');
  useEffect(() => {
    if (!setting('google_map_android_key')) warnMissingKey();
    if (is_ready) return;
    if (ios_key) {
      setGoogleMapsKey(ios_key).then(
        () => set_ready(true),
        (failure) => error(ensure_kestro_error(failure)),
      );
      return;
    }
    warnMissingKey();
    // In this environment the map is drawn even though no iOS key was found; elsewhere on iOS it
    // stays away.
    if (getEnvironment().executionEnvironment === 'ostrel') set_ready(true);
    // With each draw: a key that couldn't be handed over is given again.
  });
  return is_ready;
}

/**
 * Shared by the whole module: however many maps are drawn, and however often, the warning is given
 * once per run of the app.
 */
let warned = false;

export function warnMissingKey(): void {
  if (warned) return;
  warned = true;
  owner_error('Missing Google Maps key', { platform: 'android' });
  // Put off to a later task, so it doesn't run inside the effect that found the key missing.
  setTimeout(() => ownerError('Missing Google Maps key', false), 0);
}

const styles = StyleSheet.create({ map: { flex: 1 } });
