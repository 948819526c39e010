import * as library from 'expo-image-picker';
import { Asset } from 'expo-media-library';

export {
  launchCameraAsync,
  requestCameraPermissionsAsync,
  requestMediaLibraryPermissionsAsync,
} from 'expo-image-picker';

/** In a form that browsers show, too, which an iPhone's own is not. */
export const launchImageLibraryAsync: typeof library.launchImageLibraryAsync = (options) =>
  library.launchImageLibraryAsync({
    ...options,
    preferredAssetRepresentationMode:
      library.UIImagePickerPreferredAssetRepresentationMode.Compatible,
  });

/** Adds a picture to the phone's own library. */
export async function saveToLibraryAsync(uri: string): Promise<void> {
  await Asset.create(uri);
}
