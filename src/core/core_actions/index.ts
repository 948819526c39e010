import type { ActionDefinition } from '@/lang/contracts/action';
import { on_demand } from '@/u/shared/on_demand';

/** The built-in workflow actions by type name: `SignUp: () => SignUp`. There are none yet. */
export default on_demand<ActionDefinition>({});
