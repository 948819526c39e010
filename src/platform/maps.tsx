/*
 * Draws the phones' map with Google as its provider, unless the caller's props, spread last, name
 * another.
 */
import { forwardRef } from 'react';
import MapView, { type MapViewProps, PROVIDER_GOOGLE } from 'react-native-maps';

export { MapMarker as Marker } from 'react-native-maps';

export type ShownMap = MapView;

export const GoogleMapView = forwardRef<MapView, MapViewProps>((props, ref) => (
  <MapView ref={ref} provider={PROVIDER_GOOGLE} {...props} />
));
