/*
 * Draws a map marker whose face is a picture of fixed width, and turns marker data into the props
 * that both kinds of marker share. The picture's size is asked for separately from its loading,
 * and the height follows from it. On Google's maps the marker doesn't track its view, so it is
 * redrawn by hand after the picture has loaded or its height has changed.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { Image } from 'react-native';
import type { MapMarker } from 'react-native-maps';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import { CUSTOM_IMAGE_MARKER_SIZE as WIDTH } from '@/core/core_elements/shared/map_utils';
import { Marker } from '@/platform/maps';

export interface DrawnMarker {
  key: string;
  position: { lat: number; lng: number };
  iconUrl?: string;
  title?: string;
  onPress(event: PressEvent): void;
}

interface PressEvent {
  stopPropagation(): void;
  preventDefault(): void;
}

export const mapMarkerProps = ({ position, title, onPress }: DrawnMarker) => ({
  coordinate: { latitude: position.lat, longitude: position.lng },
  ...(title && { title }),
  onPress,
});

/** Milliseconds until the picture that has loaded is also drawn. */
const DRAW_TIME = 50;

/** A marker that is a picture of the app's. */
export function ImageMarker({
  uri,
  data,
  useGoogleMaps,
}: {
  uri: string;
  data: DrawnMarker;
  useGoogleMaps: boolean;
}) {
  // An https address is used unchanged. Others go through optimize_image for the marker's width,
  // or stay as they are when that gives nothing.
  const address = useMemo(
    () => (uri.startsWith('https://') ? uri : (optimize_image(uri, WIDTH) ?? uri)),
    [uri],
  );
  const [height, set_height] = useState(1);
  const marker = useRef<MapMarker>(null);
  const [loaded, set_loaded] = useState<string>();
  useEffect(() => {
    let is_shown = true;
    // Drops an answer that arrives after the address has changed or the marker has gone, which
    // would otherwise set the height of the wrong picture.
    const use = (next: number) => is_shown && set_height(next);
    Image.getSize(
      address,
      (width, full_height) => use((full_height * WIDTH) / width),
      (failure) => {
        console.log('Failed to get image size', failure);
        // With no size to go by, the marker becomes a square.
        use(WIDTH);
      },
    );
    return () => {
      is_shown = false;
    };
  }, [address]);

  // The map keeps a marker as it was when it last drew it.
  useEffect(() => {
    // `loaded` holds an address, so a load of the previous picture doesn't count. `height` is a
    // dependency because the size may arrive after the load, and the marker then needs another
    // redraw.
    if (!useGoogleMaps || loaded !== address) return undefined;
    const drawing = setTimeout(() => marker.current?.redraw(), DRAW_TIME);
    return () => clearTimeout(drawing);
  }, [useGoogleMaps, loaded, address, height]);
  return (
    <Marker key={address} ref={marker} tracksViewChanges={!useGoogleMaps} {...mapMarkerProps(data)}>
      <Image
        source={{ uri: address }}
        style={{ width: WIDTH, height }}
        onLoad={() => set_loaded(address)}
      />
    </Marker>
  );
}
