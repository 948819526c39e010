import type { AuthorValue } from '@/lang/contracts/values';

/** The built-in workflow actions by type name. There are none yet. */
const core_actions: Record<string, AuthorValue> = {};
export default core_actions;
