import { Asset } from 'expo-media-library';

export {
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
  requestMediaLibraryPermissionsAsync,
} from 'expo-image-picker';

/** Adds a picture to the phone's own library. */
export async function saveToLibraryAsync(uri: string): Promise<void> {
  await Asset.create(uri);
}
