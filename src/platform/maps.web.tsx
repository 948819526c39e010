/*
 * Lets code that is written for the phones' map run where there is none. The map draws just its
 * children, and its camera lives in a ref that the handle's methods read and write, while a marker
 * is a button named by its title.
 */
import { forwardRef, type ReactNode, useEffect, useImperativeHandle, useRef } from 'react';
import { Pressable, Text, View, type ViewProps } from 'react-native';
import type { Camera, MapMarkerProps, MapViewProps } from 'react-native-maps';

/** A browser has no map of the phones' kind: a plain box that remembers where it was told to look. */
export const GoogleMapView = forwardRef<unknown, MapViewProps & { children?: ReactNode }>(
  ({ initialCamera, style, children, onMapReady }, ref) => {
    const camera = useRef<Partial<Camera> | undefined>(initialCamera);
    useImperativeHandle(ref, () => ({
      animateCamera: (next: Partial<Camera>) => {
        // A partial camera replaces only what it names: after a new zoom alone, the centre stays.
        camera.current = { ...camera.current, ...next };
      },
      fitToCoordinates() {},
      getCamera: async () => camera.current,
    }));
    // Nothing has to load, so the map is ready once mounted; the empty list keeps later renders
    // from telling it again.
    useEffect(() => onMapReady?.(), []);
    return <View style={style as ViewProps['style']}>{children}</View>;
  },
);

export const Marker = forwardRef<unknown, MapMarkerProps & { children?: ReactNode }>(
  ({ title = 'Marker', onPress, children }, ref) => {
    useImperativeHandle(ref, () => ({ redraw() {} }));
    return (
      <Pressable role="button" aria-label={title} onPress={onPress as never}>
        {children ?? <Text>{title}</Text>}
      </Pressable>
    );
  },
);
