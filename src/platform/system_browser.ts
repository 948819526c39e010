export { AuthRequest } from 'expo-auth-session';
export { maybeCompleteAuthSession } from 'expo-web-browser';
