import { BackHandler } from 'react-native';

/**
 * Hears of presses of the device's own back button, before those who listen already. The listener
 * tells whether it has answered the press: then nobody else does. Gives what ends that.
 */
export function watch_back_button(answer: () => boolean): () => void {
  const listener = BackHandler.addEventListener('hardwareBackPress', answer);
  return () => listener.remove();
}
