// The library has its types elsewhere.
declare module 'react-native-gesture-handler/lib/module/RNGestureHandlerModule.web' {
  export { default } from 'react-native-gesture-handler/lib/typescript/RNGestureHandlerModule.web';
}
/**
 * Lends the types to the path that `gesture_device.web.ts` imports; nothing of this is left at run
 * time.
 */
declare module 'react-native-gesture-handler/lib/module/handlers/getNextHandlerTag' {
  export * from 'react-native-gesture-handler/lib/typescript/handlers/getNextHandlerTag';
}
