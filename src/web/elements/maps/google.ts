/* What the runtime uses of the maps' own script. */

export interface LatLng {
  lat: number;
  lng: number;
}

/**
 * The library hands positions back in this form, with methods, while `LatLng` is the plain form
 * passed in: `lat()` here, `lat` there.
 */
interface Point {
  lat(): number;
  lng(): number;
}

export interface GoogleMap {
  setOptions(options: Record<string, unknown>): void;
  setMapTypeId(type: unknown): void;
  setCenter(center: LatLng): void;
  panTo(center: LatLng): void;
  /**
   * Undefined as long as the map has been given no centre.
   */
  getCenter(): Point | undefined;
  setZoom(zoom: number): void;
  getZoom(): number | undefined;
  fitBounds(bounds: Bounds): void;
}

export interface Bounds {
  /**
   * Widens the bounds in place, so one object can gather many points.
   */
  extend(point: LatLng): void;
}

export interface MapMarker {
  /**
   * Null takes the marker off its map.
   */
  setMap(map: GoogleMap | null): void;
  /**
   * Null brings back the library's default pin.
   */
  setIcon(icon: unknown): void;
}

export interface InfoWindow {
  open(map: GoogleMap, marker: MapMarker): void;
  close(): void;
}

/** Is called once, with nothing but the status after a failure. */
type Answer = (found: object[] | null, status: string) => void;

interface Geocoder {
  /**
   * Besides calling `answer`, the library returns a promise that is rejected on failure, so a
   * caller using the callback has to handle that too.
   */
  geocode(request: object, answer: Answer): Promise<unknown> | undefined;
}

interface Predictions {
  getPlacePredictions(request: object, answer: Answer): void;
}

interface Maps {
  Map: new (node: HTMLElement, options: Record<string, unknown>) => GoogleMap;
  Marker: new (options: Record<string, unknown>) => MapMarker;
  InfoWindow: new (options: { content: HTMLElement }) => InfoWindow;
  LatLng: new (lat?: number, lng?: number) => Point;
  LatLngBounds: new () => Bounds;
  Geocoder: new () => Geocoder;
  places: { AutocompleteService: new () => Predictions };
  Size: new (width: number, height: number) => unknown;
  Animation: { DROP: unknown };
  MapTypeId: Record<string, unknown>;
  event: {
    addListener(target: object, event: string, hear: () => void): { remove(): void };
    /**
     * Drops the listeners of every event on the target, whoever added them; the handle from
     * `addListener` removes just its own.
     */
    clearInstanceListeners(target: object): void;
    trigger(target: object, event: string): void;
  };
}

/** Only after `load_google_map_api` has turned its key. */
export const google_maps = (): Maps =>
  (globalThis as unknown as { google: { maps: Maps } }).google.maps;
