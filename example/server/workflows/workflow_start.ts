import { NO_USER } from '../../../src/constants/db.ts';
import type { WorkflowCallOutcome } from '../../../src/lang/contracts/workflow_start.ts';
import type { Sessions } from '../accounts/sessions.ts';
import type { Routes } from '../answer.ts';
import { body_of } from '../body.ts';
import { reader_of } from '../reader.ts';
import type { AppRuntime } from '../runtime/host.ts';
import { Visit } from '../visit.ts';
import { accepts_stream, event_stream, tell_child } from './event_stream.ts';
import { WorkflowCalls } from './workflow_calls.ts';
import type { World as Hosts } from './workflow_host.ts';
import { read_call, workflow_request } from './workflow_request.ts';

export interface World extends Hosts {
  sessions: Sessions;
  /** Of the version of the app that the phone names. */
  runtime: (last_change?: string, database?: string) => Promise<AppRuntime>;
}

/** The server's share of the workflows that a phone starts. */
export function workflow_routes(world: World): Routes {
  const running = new WorkflowCalls(world);
  return { 'POST /workflow/start': (request) => start(request, world, running) };
}

async function start(request: Request, world: World, running: WorkflowCalls): Promise<Response> {
  const {
    calls,
    wait_for: open,
    user_id,
    should_stream,
    ...common
  } = await body_of(request, workflow_request);
  const visit = new Visit(request, world.sessions);
  const { app_last_change, push_notification_token } = common;
  const note_phone = () => {
    if (push_notification_token) world.devices.note(push_notification_token, visit);
  };
  const { user_id: holder } = visit.signed();
  note_phone();
  const app = await world.runtime(app_last_change, visit.database);
  // A phone that has heard nothing for a while asks again: it would never hear the answer if that waited anew.
  const comes_again = calls.every((text) => running.knows(read_call(text).server_call_id));
  if (!comes_again) await running.wait_for(open);
  visit.is_refused = !!user_id && user_id !== NO_USER && user_id !== visit.user_id;
  const reader = reader_of(request);
  const may_stream = should_stream && accepts_stream(request);
  const stream =
    may_stream && app.can_stream(calls.map((text) => read_call(text).item_id))
      ? event_stream()
      : undefined;
  const tell = stream && tell_child(stream);

  async function finish(): Promise<Response> {
    const object_updates: Record<string, number> = {};
    const outcomes: Record<string, WorkflowCallOutcome> = {};
    for (const text of calls) {
      const call = read_call(text);
      const started = { ...common, ...call, ...reader };
      const { outcome, updates } = await running.answer(started, visit, app, tell);
      Object.assign(object_updates, updates);
      outcomes[call.server_call_id] = outcome;
    }
    // Who has signed in or out holds the same phone. Else another request may know better by now.
    if (visit.signed().user_id !== holder) note_phone();
    const data = { object_updates, ...outcomes, has_signed: visit.has_signed };
    stream?.tell({ event: 'metadata', data: { type: 'res', data: visit.with_user(data) } });
    return visit.reply(data);
  }
  return stream ? stream.reply(finish()) : finish();
}
