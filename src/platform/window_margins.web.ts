import type { Metrics } from 'react-native-safe-area-context';

/** A browser tells its margins once a page is drawn. Nearly always there are none. */
export const first_window_margins = (): Metrics => ({
  frame: { x: 0, y: 0, width: window.innerWidth, height: window.innerHeight },
  insets: { top: 0, right: 0, bottom: 0, left: 0 },
});
