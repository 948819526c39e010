/** Sections of the editor's property panel by mode; this build has none. */
export const for_mode: (Record<string, unknown> & { all?: unknown }) | undefined = undefined;
