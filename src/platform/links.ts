export { canOpenURL, openSettings, openURL } from 'expo-linking';
