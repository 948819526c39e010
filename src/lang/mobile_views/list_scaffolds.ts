// The items that a user selects are counted from 1, the items of the list's data from 0.

export const list_wrapper_index_to_value = (index: number): number => index + 1;
export const value_to_list_wrapper_index = (value: number): number => Math.max(value - 1, 0);
