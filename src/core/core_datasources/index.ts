import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { on_demand } from '@/u/shared/on_demand';

/** The data sources of expressions by type name: `Search: () => Search`. There are none yet. */
export default on_demand<DatasourcePlugin>({});
