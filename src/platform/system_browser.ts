export { AuthRequest } from 'expo-auth-session';
export { maybeCompleteAuthSession, openAuthSessionAsync } from 'expo-web-browser';
