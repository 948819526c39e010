/** Leads from a piece of a stream to a value in it: keys, and positions in lists. */
export type Path = (string | number)[];

const PLAIN_KEY = /^[^.[\]"\s]+$/;

/** "parsed.choices[0].delta"; a key with characters of this notation stands in brackets, as JSON. */
export const getFlattenedPathDisplay = (path: Path): string =>
  path
    .map((part, at) => {
      if (typeof part === 'number') return `[${part}]`;
      if (!PLAIN_KEY.test(part)) return `[${JSON.stringify(part)}]`;
      return at ? `.${part}` : part;
    })
    .join('');

const PART = /\[(\d+)\]|\[("(?:[^"\\]|\\.)*")\]|([^.[\]]+)/g;

/** The path that was written so. */
export const getFlattenedPathArr = (text: string): Path =>
  [...text.matchAll(PART)].map(([, position, quoted, key]) => {
    if (position) return Number(position);
    return quoted ? JSON.parse(quoted) : (key as string);
  });
