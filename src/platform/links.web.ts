import * as library from 'expo-linking';
import { stand_ins } from './stand_ins';

export const { canOpenURL, openSettings, openURL } = stand_ins<typeof import('./links')>({
  canOpenURL: library.canOpenURL,
  openURL: library.openURL,
  openSettings: async () => {},
});
