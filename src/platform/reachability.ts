import NetInfo from '@react-native-community/netinfo';

// Else an iPhone asks a host of the library's choice every minute, for an answer that nobody reads.
NetInfo.configure({ reachabilityShouldRun: () => false });

/** Hands every report of the device's connection to the listener; null while it is unknown. */
export function on_connection_report(listener: (is_connected: boolean | null) => void): void {
  NetInfo.addEventListener((state) => listener(state.isConnected));
}
