import type { JSONNode } from '@/lang/contracts/values';
import { EmptyJSON } from '@/lang/json';

/** The record that keeps `json` in one of its tables: a field's data type, a state's element. */
export const holder = (json: JSONNode): JSONNode => json.parent()?.parent() ?? EmptyJSON(json);
