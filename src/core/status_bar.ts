/** Starts a wait on the page's progress bar: a fraction moves it, nothing ends it. Phones have none. */
export const show_progress_line =
  (_label: string) =>
  (_fraction?: number): void => {};
