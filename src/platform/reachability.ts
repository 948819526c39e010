import NetInfo from '@react-native-community/netinfo';

/** Hands every report of the device's connection to the listener; null while it is unknown. */
export function on_connection_report(listener: (is_connected: boolean | null) => void): void {
  NetInfo.addEventListener((state) => listener(state.isConnected));
}
