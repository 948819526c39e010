interface Metro {
  __r?: (id: number) => unknown;
  ErrorUtils?: { reportFatalError(failure: unknown): void };
}

/**
 * In the built app a module that can't run ends the app when it is first asked for late: Metro guards
 * whoever asks, and hands the failure to the engine. From now on the one who asked gets it, and can do
 * without. Metro knows whether it guards, and stays so where the end of the guard itself has failed.
 */
export function throw_to_who_asks(scope: Metro = globalThis as Metro): void {
  const { __r: run_module, ErrorUtils } = scope;
  if (__DEV__ || !run_module || !ErrorUtils) return;
  scope.ErrorUtils = {
    reportFatalError(failure) {
      throw failure;
    },
  };
  try {
    run_module(-1);
  } catch {
    // There is no such module.
  } finally {
    scope.ErrorUtils = ErrorUtils;
  }
}
