import type { EventDefinition } from '@/lang/contracts/event';

/** Stands in for an event type that nothing defines: such a workflow never starts. */
export const missing_event = (type: string): EventDefinition => ({
  display: () => `[missing${type ? `: ${type}` : ' type'}]`,
  defaultWorkflowName: () => 'Unnamed Workflow',
});
