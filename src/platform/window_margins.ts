import { initialWindowMetrics, type Metrics } from 'react-native-safe-area-context';

/** The window's size and margins as far as they are known before anything is drawn. */
export const first_window_margins = (): Metrics | null => initialWindowMetrics;
