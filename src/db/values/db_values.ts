import * as names from './class_names';
import * as registry from './value_registry';

/** `registry.is(value, db_values.LIST_WRAPPER)` tells a list from any other value. */
const db_values = { registry, ...names };
export default db_values;
