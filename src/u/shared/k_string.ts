export * from './k_string/checks';
export * from './k_string/csv';
export * from './k_string/edits';
export * from './k_string/keys';
export * from './k_string/numbers';
