/** Values that the runtime, its host or the page publish in the global scope. */
declare global {
  /** Set by the prelude: this is the phone's runtime, whatever else the scope offers. */
  var isNativeRuntime: boolean | undefined;
  /** Set by a web page that loads one of the web bundles. */
  var kestro_bundle_name: string | undefined;
  /** Set by a web page that runs on the current generation of the reactive core. */
  var kestro_new_reactivity: boolean | undefined;
  /** Browser tests only: what the stand-ins of `platform/` do, by the name of the operation. */
  var device_answers: Record<string, (...args: never[]) => unknown> | undefined;
}

export {};
