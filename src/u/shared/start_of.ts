/** At most so many code units from the start, the last character whole. */
export const start_of = (text: string, length: number): string =>
  text.slice(0, length).replace(/[\ud800-\udbff]$/, '');
