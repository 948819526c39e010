import are_equal from 'fast-deep-equal';
import { createContext, useContext, useState } from 'react';
import { Dimensions, type LayoutChangeEvent, View, type ViewProps } from 'react-native';

interface Size {
  width: number;
  height: number;
}

const RootSize = createContext<Size>({ width: 0, height: 0 });

/** The size that the whole app has on the screen. */
export const useRootSizing = (): Size => useContext(RootSize);

const size_of = ({ width, height }: Size): Size => ({ width, height });

/** A view that tells its size to everything in it. Until it is laid out, that is the window's: mostly it stays so. */
export function RootSizingProvider({ onLayout, ...props }: ViewProps) {
  const [size, setSize] = useState(() => size_of(Dimensions.get('window')));
  const measure = (event: LayoutChangeEvent) => {
    const measured = size_of(event.nativeEvent.layout);
    setSize((before) => (are_equal(before, measured) ? before : measured));
    onLayout?.(event);
  };
  return (
    <RootSize value={size}>
      <View {...props} onLayout={measure} />
    </RootSize>
  );
}
