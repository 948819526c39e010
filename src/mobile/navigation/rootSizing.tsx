import { createContext, useContext, useState } from 'react';
import { type LayoutChangeEvent, useWindowDimensions, View, type ViewProps } from 'react-native';

interface Size {
  width: number;
  height: number;
}

const RootSize = createContext<Size>({ width: 0, height: 0 });

/** The size that the whole app has on the screen. */
export const useRootSizing = (): Size => useContext(RootSize);

/** A view that tells its size to everything in it. */
export function RootSizingProvider({ onLayout, ...props }: ViewProps) {
  const { width, height } = useWindowDimensions();
  const [measured, setMeasured] = useState<Size>();
  const measure = (event: LayoutChangeEvent) => {
    const { layout } = event.nativeEvent;
    setMeasured({ width: layout.width, height: layout.height });
    onLayout?.(event);
  };
  return (
    <RootSize value={measured ?? { width, height }}>
      <View {...props} onLayout={measure} />
    </RootSize>
  );
}
