import { Linking } from 'react-native';

/** The link that opened the app, if one did. */
export const getInitialURL = (): Promise<string | null | undefined> => Linking.getInitialURL();

/** Links that reach the running app. Gives a function that ends the subscription. */
export function onURL(listener: (url: string) => void): () => void {
  const subscription = Linking.addEventListener('url', ({ url }) => listener(url));
  return () => subscription.remove();
}
