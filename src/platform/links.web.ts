import { Linking } from 'react-native';
import { stand_ins } from './stand_ins';

export const { canOpenURL, openSettings, openURL } = stand_ins<typeof import('./links')>({
  canOpenURL: async (url) => URL.canParse(url),
  // In a page of its own, so that the app stays open.
  openURL: (url) => Linking.openURL(url),
  openSettings: async () => {},
});
