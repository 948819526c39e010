import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { make_partial_expression_evaluator } from '@/lang/evaluation/expression_eval';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { PromiseClass } from '@/u/shared/async/k_async';

type Item = GenericEvent | Action;

/** Shows the author each item of a workflow before it runs, with its values. */
export interface StepDebugger {
  highlight(
    item: Item,
    properties: AuthorValue,
    partial: ReturnType<typeof make_partial_expression_evaluator>,
    context: WorkflowRunContext,
    go_on: () => void,
  ): void;
  allFinished?(): void;
}

interface Waiting {
  item: Item;
  properties: PromiseClass<AuthorValue>;
  context: WorkflowRunContext;
  shown: PromiseClass<void>;
}

/**
 * One item at a time is shown. The run that it belongs to holds the debugger until it ends: those of
 * other runs wait.
 */
export class Steps {
  readonly queue: Waiting[] = [];
  private readonly viewer: StepDebugger;
  private held_by: string | undefined;
  private is_showing = false;

  constructor(viewer: StepDebugger) {
    this.viewer = viewer;
  }

  show(
    item: Item,
    properties: PromiseClass<AuthorValue>,
    context: WorkflowRunContext,
  ): PromiseClass<void> {
    const name = `waiting for debugger to finish with ${item.id()}`;
    const shown = new PromiseClass<void>(undefined, name);
    this.queue.push({ item, properties, context, shown });
    this.send_next();
    return shown;
  }

  send_next(): void {
    if (this.is_showing) return;
    const at = this.held_by
      ? this.queue.findIndex(({ context }) => context.run_id === this.held_by)
      : 0;
    const [next] = at < 0 ? [] : this.queue.splice(at, 1);
    if (!next) return;
    const { item, properties, context, shown } = next;
    this.is_showing = true;
    this.held_by = context.run_id;
    const go_on = () => {
      this.is_showing = false;
      shown.resolve();
      if (this.held_by) this.send_next();
    };
    properties.callback((error, values) => {
      // The run itself tells of the failure.
      if (error != null) go_on();
      else {
        const partial = make_partial_expression_evaluator(context);
        this.viewer.highlight(item, values, partial, context, go_on);
      }
    });
  }

  /** The run has ended, or waits for others. */
  release(run_id: string): void {
    if (this.held_by !== run_id) return;
    this.held_by = undefined;
    setTimeout(() => {
      if (this.held_by || this.is_showing) return;
      if (this.queue.length) this.send_next();
      else this.viewer.allFinished?.();
    });
  }

  /** Lets all go on that wait. */
  end(): void {
    for (const { shown } of this.queue.splice(0)) shown.resolve();
  }
}
