import type { DatasourcePlugin } from '@/lang/contracts/datasource';

/** The data sources of expressions by type name. There are none yet. */
const core_datasources: Record<string, DatasourcePlugin> = {};
export default core_datasources;
