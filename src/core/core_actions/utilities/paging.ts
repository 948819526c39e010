/** For the actions that turn the pages of a list. */
export const field_names_show_previous_next = { element_id: {}, wrap_around: { default: false } };
