import type { ActionDefinition } from '@/lang/contracts/action';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { get_plugin } from '@/services/shared/plugin_getter';
import { own } from '@/u/shared/k_object';
import { on_demand } from '@/u/shared/on_demand';
import { ChangeThing } from './ChangeThing';
import { DeleteThing } from './DeleteThing';
import { GoPrevious } from './GoPrevious';
import { MobileNavigate } from './MobileNavigate';
import { NewThing } from './NewThing';
import { ResetInputs } from './ResetInputs';
import { SetCustomState } from './SetCustomState';
import { TerminateWorkflow } from './TerminateWorkflow';
import { TriggerCustomEvent } from './TriggerCustomEvent';

/** The built-in workflow actions by type name. */
const core_actions = on_demand<ActionDefinition>({
  // Data.
  NewThing: () => NewThing,
  ChangeThing: () => ChangeThing,
  DeleteThing: () => DeleteThing,
  // Other workflows.
  TriggerCustomEvent: () => TriggerCustomEvent,
  TerminateWorkflow: () => TerminateWorkflow,
  // The way through the app.
  GoPrevious: () => GoPrevious,
  MobileNavigate: () => MobileNavigate,
  // Elements.
  SetCustomState: () => SetCustomState,
  ResetInputs: () => ResetInputs,
});
export default core_actions;

/** Also of a plugin. */
export function get_action_object(type: string): ActionDefinition | undefined {
  const built_in = own(core_actions, type);
  if (built_in) return built_in;
  const [plugin_id] = get_plugin_and_type(type);
  return plugin_id ? get_plugin(plugin_id)?.get_action(type) : undefined;
}
