/**
 * Gives types to the platform's tables that `view_configs.ts` builds upon.
 */
declare module 'react-native/Libraries/NativeComponent/PlatformBaseViewConfig' {
  type Table = Record<string, unknown>;
  const base: { bubblingEventTypes: Table; directEventTypes: Table; validAttributes: Table };
  export default base;
}
