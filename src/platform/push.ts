export {
  addPushTokenListener,
  getDevicePushTokenAsync,
  getPermissionsAsync as getNotificationPermissionsAsync,
  requestPermissionsAsync as requestNotificationPermissionsAsync,
  setNotificationHandler,
} from 'expo-notifications';
