import type { AuthorValue } from '@/lang/contracts/values';

/** The data sources of expressions by type name. There are none yet. */
const core_datasources: Record<string, AuthorValue> = {};
export default core_datasources;
