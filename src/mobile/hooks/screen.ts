import { useWindowDimensions } from 'react-native';
import { type EdgeInsets, useSafeAreaInsets } from 'react-native-safe-area-context';

export function useScreenDimensions(): { width: number; height: number } {
  const { width, height } = useWindowDimensions();
  return { width, height };
}

export const toScreenSafeAreaInsets = (insets: EdgeInsets): EdgeInsets => insets;

/** How far the device's own shape and bars reach into each side. */
export const useScreenSafeAreaInsets = (): EdgeInsets =>
  toScreenSafeAreaInsets(useSafeAreaInsets());
