/** Data whose shape the app's author decides: stored expressions, values of any data type. */
// biome-ignore lint/suspicious/noExplicitAny: author-defined data has no shape of its own.
export type AuthorValue = any;

/** A stored value of the app definition, keys compressed. */
export type StoredJSON = AuthorValue;

/** One place in the app's definition, whichever way it is held. */
export type { JSONBase as JSONNode } from '@/lang/json/JSONBase';

/** A value with the id of its data type; "reduced" marks a symbolic result. */
export type EvaluationResult = [value: AuthorValue, ktype_id?: string];
