import * as library from 'expo-location';
import { stand_ins } from './stand_ins';

/** The browser knows its position; what it lacks is a refusal after which it never asks again. */
export const {
  getCurrentPositionAsync,
  getForegroundPermissionsAsync,
  requestForegroundPermissionsAsync,
  watchPositionAsync,
} = stand_ins<typeof import('./position')>({
  getCurrentPositionAsync: library.getCurrentPositionAsync,
  getForegroundPermissionsAsync: library.getForegroundPermissionsAsync,
  requestForegroundPermissionsAsync: library.requestForegroundPermissionsAsync,
  watchPositionAsync: library.watchPositionAsync,
});
