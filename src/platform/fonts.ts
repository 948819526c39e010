import { Asset } from 'expo-asset';
import { loadAsync } from 'expo-font';

/**
 * Registers a font by its file on the device. Of an address alone the package would ask what kind of
 * file it names, and reads it with a parser that is written in JavaScript.
 */
export function register_font(name: string, file: string): Promise<void> {
  const asset = new Asset({ name, type: 'ttf', uri: file });
  return loadAsync({ [name]: Object.assign(asset, { localUri: file, downloaded: true }) });
}
