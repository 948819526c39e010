/** For callers to whom a failure is the same as no value. */
export const ignoreError =
  <T>(callback: (value?: T) => void) =>
  (error: unknown, value?: T): void =>
    callback(error == null ? value : undefined);
