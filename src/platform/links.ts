import { Linking } from 'react-native';

/**
 * Phones answer this only for the apps that the built app names. Whether there is one for the address
 * shows when it is to open.
 */
export const canOpenURL = async (_url: string): Promise<boolean> => true;

/** Does nothing with an address for which the phone has no app: nothing else keeps it from opening. */
export const openURL = (url: string): Promise<void> => Linking.openURL(url).then(null, () => {});

/** This app's own page of the system's settings. */
export const openSettings = (): Promise<void> => Linking.openSettings();
