import type { ClientDBObject } from '@/db/values/ClientDBObject';
import type { AuthorValue } from '@/lang/contracts/values';

/** Whether the value is a thing of the database, which literal data are not. */
export const is_thing = (value: AuthorValue): value is ClientDBObject =>
  typeof value?.delete === 'function';
