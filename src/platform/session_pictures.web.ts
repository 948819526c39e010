/** A browser's pictures have the session's cookies. */
export const load_in_session = async (_address: string): Promise<string | undefined> => undefined;
