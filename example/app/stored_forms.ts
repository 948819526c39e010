/** Anything in the definition: what it means depends on its place. */
export interface Stored {
  [key: string]: unknown;
}

export interface Identified extends Stored {
  id: string;
}

/** Lists of elements and of workflows are records by id. */
export const by_id = (...items: Identified[]): Record<string, Identified> =>
  Object.fromEntries(items.map((item) => [item.id, item]));

/** A text whose parts are fixed texts and expressions. */
export const text = (...parts: unknown[]): Stored => ({
  type: 'TextExpression',
  entries: { ...parts },
});

/** A data source, then the fields and operators that are applied to it in turn. */
export const value = (source: string, properties: Stored = {}, ...messages: Stored[]): Stored => ({
  type: source,
  properties,
  ...(messages.length > 0 && { next: chain(messages) }),
});

const chain = ([first, ...rest]: Stored[]): Stored => ({
  type: 'Message',
  ...first,
  ...(rest.length > 0 && { next: chain(rest) }),
});
