import type { ActionDefinition } from '@/lang/contracts/action';

/** The built-in workflow actions by type name. There are none yet. */
const core_actions: Record<string, ActionDefinition> = {};
export default core_actions;
