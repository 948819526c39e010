/**
 * What a device can do and the browser can't. Each operation behaves as on a device whose user says
 * no, unless a test tells it what to do instead: a function of the operation's name in the global
 * `device_answers`, which is looked up at every call.
 */
export function stand_ins<Operations extends object>(untold: Operations): Operations {
  const told =
    (name: string, otherwise: unknown) =>
    (...args: unknown[]) =>
      ((globalThis.device_answers?.[name] ?? otherwise) as (...args: unknown[]) => unknown)(
        ...args,
      );
  return Object.fromEntries(
    Object.entries(untold).map(([name, otherwise]) => [name, told(name, otherwise)]),
  ) as Operations;
}
