/** Starts a wait on the page's progress bar: a fraction moves it, nothing ends it. Phones have none. */
export const show_progress_line =
  (_label: string) =>
  (_fraction?: number): void => {};

/** The editor's line of text that tells whether the app is saved. Where there is no such line, nobody is told. */
export interface StatusLine {
  show(text: string): void;
  /** An empty text gives it its own colour. */
  color(color: string): void;
}

let status_line: StatusLine | undefined;

/** Called by the editor's page, which draws the line. */
export function set_status_line(line: StatusLine): void {
  status_line = line;
}
export const show_simple_status = (text: string): void => status_line?.show(text);
export const color_simple_status = (color: string): void => status_line?.color(color);
