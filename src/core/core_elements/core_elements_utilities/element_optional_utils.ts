/** What a page adds to some elements: the search of a search box, and styles of maps by their name. */
export const optional_modules: Record<string, unknown> = {};
export const google_map_styles: Record<string, { data: unknown } | undefined> = {};
