/*
 * Answers the route by which a phone has the server call a service for it. The body is checked for
 * its form, then the runtime of the app makes the call, with a host that belongs to this visit.
 * The outcome goes back as JSON, or through an event stream if the request accepts one.
 */
import type { Routes } from '../answer.ts';
import { anything, body_of, optional, record, table, text } from '../body.ts';
import { reader_of } from '../reader.ts';
import { Visit } from '../visit.ts';
import { accepts_stream, event_stream, tell_child } from './event_stream.ts';
import { host_of, wire_to } from './workflow_host.ts';
import type { World } from './workflow_start.ts';

const proxied_call = record({
  service_name: text,
  call_name: text,
  timezone_string: text,
  prev: anything,
  properties: optional(table(anything)),
  call_location: record({
    _raw: anything,
    current_eval_node: optional(text),
    page_id: optional(text),
  }),
  serialized_context: table(anything),
  app_last_change: text,
});

/** Makes the calls that phones leave to the server, which has the services' keys. */
export function outside_call_routes(world: World): Routes {
  return {
    'POST /apiservice/doapicallfromserver': async (request) => {
      const asked = await body_of(request, proxied_call);
      const { app_last_change: change } = asked;
      const visit = new Visit(request, world.sessions);
      // 'edit' names no particular change, so the runtime is then asked for without one.
      const app = await world.runtime(change === 'edit' ? undefined : change, visit.database);
      const { host } = host_of({ name: '', visit }, world);
      const stream = accepts_stream(request) ? event_stream() : undefined;
      const tell = stream && tell_child(stream);
      // What `reader_of` takes from the request is spread last and wins over fields of the same
      // name in the body.
      const finished = app
        .call_outside(
          world.store.with_files(JSON.stringify({ ...asked, ...reader_of(request) })),
          wire_to(host),
          tell,
        )
        .then((reply: string) => {
          // The runtime reports a failure inside its reply; here it becomes status 400 with the
          // error alone as the body.
          const { error, ...outcome } = JSON.parse(reply);
          return error ? Response.json(error, { status: 400 }) : Response.json(outcome);
        });
      // The stream gets the promise and not its outcome, so it can be answered while the call is
      // still running.
      return stream ? stream.reply(finished) : finished;
    },
  };
}
