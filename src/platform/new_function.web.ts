/** Compiles code that the app's definition or its host has brought. */
export const new_function = (parameters: string, body: string) => new Function(parameters, body);
