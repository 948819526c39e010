import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { Action } from '@/lang/workflow/Action';
import { UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import type { Host } from './host.ts';

/** One action whose turn it is. */
export interface Step {
  action: Action;
  properties: Record<string, AuthorValue>;
  context: WorkflowRunContext;
  host: Host;
  /** What the phone has brought from outside the app. */
  from_outside?: Record<string, unknown>;
}

/** Gives the step's result. */
export type ServerMethod = (step: Step) => AuthorValue;

/** What the phone does to its copy of the data, the server does to the data. */
const as_on_phone: ServerMethod = ({ action, properties, context }) => {
  let answer: { error: unknown; result: AuthorValue } | undefined;
  action.A.run?.(action, properties, context, (error, result) => {
    answer = { error, result };
  });
  if (!answer) throw new UnexpectedError(`${action.type()} waits for what the server doesn't have`);
  if (answer.error != null) throw answer.error;
  return answer.result;
};

/** What actions have the server do, by the name of the method. */
const server_methods: Record<string, ServerMethod> = {
  new_thing: as_on_phone,
  change_thing: as_on_phone,
  change_list_of_things: as_on_phone,
  delete_thing: as_on_phone,
  delete_list_of_things: as_on_phone,
};

export function call_method(name: string, step: Step): AuthorValue {
  const method = own(server_methods, name);
  if (!method) throw new UnexpectedError(`The server has no method "${name}"`);
  return method(step);
}
