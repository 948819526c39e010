/*
 * Passes picking and permissions on to the library, and saves by a download. Each call goes
 * through `stand_ins`, so a test can answer in its place.
 */
import * as library from 'expo-image-picker';
import { stand_ins } from './stand_ins';

/** The browser's file dialog picks the pictures, and needs no permission for it. */
export const {
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
  requestMediaLibraryPermissionsAsync,
  saveToLibraryAsync,
} = stand_ins<typeof import('./pictures')>({
  launchCameraAsync: library.launchCameraAsync,
  launchImageLibraryAsync: library.launchImageLibraryAsync,
  requestCameraPermissionsAsync: library.requestCameraPermissionsAsync,
  requestMediaLibraryPermissionsAsync: library.requestMediaLibraryPermissionsAsync,
  async saveToLibraryAsync(uri) {
    const link = document.createElement('a');
    // The link needn't stand in the page to be clicked; `download` asks for a file instead of a
    // visit.
    link.href = uri;
    link.download = '';
    link.click();
  },
});
