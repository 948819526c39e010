/** Names that the editor has given or seen, so that it can number new elements. */
export const seen_custom_names: Record<string, unknown> = {};
export const seen_default_names: Record<string, unknown> = {};
