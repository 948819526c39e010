import type { MakeCall } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { Action } from '@/lang/workflow/Action';
import type { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import type { Host, SlowHost } from './host.ts';
import type { Waits } from './waiting.ts';

/** Asks the server for what takes a while: the step gives way, and starts anew when it is there. */
type AskSlowly = <Name extends keyof SlowHost>(
  name: Name,
  ...args: Parameters<SlowHost[Name]>
) => Awaited<ReturnType<SlowHost[Name]>>;

export const ask_slowly =
  (host: SlowHost, waits: Waits, step: string): AskSlowly =>
  (name, ...args) => {
    const answer = host[name] as (...given: unknown[]) => Promise<never>;
    return waits.get(JSON.stringify([step, name, args]), () => answer(...args));
  };

/** One action whose turn it is. */
export interface Step {
  action: Action;
  properties: Record<string, AuthorValue>;
  context: WorkflowRunContext;
  host: Host;
  ask: AskSlowly;
  /** Gives way until the promise is settled. Within the step it has one name, and is made once. */
  wait<T>(name: string, ask: () => PromiseClass<T> | Promise<T>): T;
  /** Has work done outside of the app: once, whatever becomes of the server. */
  work_outside<T>(work: () => PromiseClass<T> | Promise<T>): T;
  /** For such work: runs the function as a part of the workflow, and waits for what that reads. */
  meanwhile<T>(fn: () => T): Promise<Awaited<T>>;
  /** Makes a call of the step to an outside service: once, too. */
  call_outside: MakeCall;
  /** What the phone has brought from outside the app. */
  from_outside: Record<string, AuthorValue>;
}

/** Gives the step's result. What it throws fails the workflow, and nothing of the step stays. */
export type ServerMethod = (step: Step) => AuthorValue;
export type ServerMethods = Record<string, ServerMethod>;

/** The store answers at once, so nothing is still on its way when a function returns. */
export function settled<T>(promise: PromiseClass<T>): T {
  let answer: { error: unknown; value?: T } | undefined;
  promise.callback((error: unknown, value?: T) => {
    answer = { error, value };
  });
  if (!answer) throw new UnexpectedError('A step waits for what the server does not have');
  if (answer.error != null) throw answer.error;
  return answer.value as T;
}
