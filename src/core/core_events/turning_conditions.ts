/*
 * Watches the condition of an event and runs its workflow when the condition goes from false to
 * true. Once the element is ready, a Watcher evaluates the condition and passes each outcome, with
 * its context, to a callback that decides whether to fire. All registrations share the switch
 * may_run, which a firing turns off and the end of its run turns on again.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { StartingContext } from '@/lang/contracts/workflow_run';
import type { Root } from '@/lang/elements/Root';
import { evaluate_event_condition } from '@/lang/evaluation/node_eval';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import { FrozenState } from '@/lang/workflow/FrozenState';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { log } from '@/logger';
import { type Autorun, Watcher } from '@/u/shared/async/autorun';
import { ensure_ready, MakeSwitch, WaitFor } from '@/u/shared/async/k_async';
import { timestamp } from '@/u/shared/dates';
import { run_page_workflow } from './page_workflows';

/** Off while a workflow of this kind runs: all conditions wait until it has changed what it changes. */
const may_run = MakeSwitch(null, 'conditiontrue is running');
may_run.turn_on();

interface Outcome {
  holds: boolean;
  context: StartingContext;
}

/** Runs the workflow when its condition turns true, with the values that made it so. */
export function register_condition(event: GenericEvent, element: ElementInstance): () => void {
  const runs_every_time = event.get_static_property('run_when') === 'every_time';
  let watcher: Autorun<Outcome> | undefined;
  let is_over = false;

  WaitFor(element.get_is_ready_key(), () => {
    // The cleanup may have run before the element was ready; a watcher made now would have nobody
    // to destroy it.
    if (is_over) return;
    // Kept until the first value arrives, so repeated evaluations before that agree on the time;
    // later ones take the current time.
    let moment: Date | undefined = new Date(timestamp());
    let is_armed = true;
    watcher = Watcher(() => {
      ensure_ready(may_run, false);
      return evaluate(event, element, moment ?? new Date(timestamp()));
    });
    watcher.on_value(({ holds, context }) => {
      moment = undefined;
      const fires = holds && is_armed;
      // For the outcomes true, true, false, true, an every_time event fires at the first and the
      // fourth. Other events lose their watcher after the first firing.
      is_armed = !holds;
      if (!fires) return;
      may_run.turn_off();
      run_page_workflow(event, context, log).callback(() => may_run.turn_on());
      if (!runs_every_time) watcher?.destroy();
    });
  });
  return () => {
    is_over = true;
    watcher?.destroy();
  };
}

function evaluate(event: GenericEvent, element: ElementInstance, moment: Date): Outcome {
  const context: StartingContext = {
    element,
    datasources: get_basic_datasources(element.element.root() as Root),
    _current_date_time: moment,
  };
  new FrozenState(context);
  return { holds: !!evaluate_event_condition(event, context), context };
}
