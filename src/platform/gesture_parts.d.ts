// Parts of the library that it has no types for.
declare module 'react-native-gesture-handler/lib/module/RNGestureHandlerModule.web' {
  const recognisers: never;
  export default recognisers;
}
declare module 'react-native-gesture-handler/lib/module/handlers/getNextHandlerTag' {
  export function getNextHandlerTag(): number;
}
