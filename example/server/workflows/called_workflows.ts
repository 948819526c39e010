import { hash } from 'node:crypto';
import { parse_exactly } from '../../../src/u/shared/exact_json.ts';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Definition } from '../../app/ship.ts';
import { records_in } from '../../app/stored_forms.ts';
import type { Sessions } from '../accounts/sessions.ts';
import type { Routes } from '../answer.ts';
import { form_of } from '../body.ts';
import { bad_request, Refusal } from '../refusal.ts';
import type { AppRuntime, Asked, PlannedOutcome } from '../runtime/host.ts';
import { database_at, Visit } from '../visit.ts';
import type { planned_runs } from './planned_runs.ts';
import { type World as Hosts, host_of, wire_to } from './workflow_host.ts';

interface World extends Hosts {
  sessions: Sessions;
  /** As its authors have left the app that has those data. */
  served: (database: string) => Definition;
  runtime: (database: string) => Promise<AppRuntime>;
  planned: Pick<ReturnType<typeof planned_runs>, 'outcome_of'>;
}

const digest = (text: string): string => hash('sha256', text);

/** Those that the author has given to other services, each with its name. */
const tokens_of = ({ settings }: Definition): string[] =>
  records_in(settings?.secure?.api_tokens).flatMap(([, { token }]) =>
    token ? [digest(token)] : [],
  );

/**
 * Services and machines start backend workflows here that the app's author has exposed to them. What
 * they ask for is planned before it runs: once the server has taken it, it comes to its end, also when
 * the server is killed. Who calls twice with the same words is served in turn, so that the workflow can
 * tell whether it has done that before.
 */
export function called_workflow_routes(world: World): Routes {
  const { sessions, appointments, planned } = world;

  async function answer(request: Request, path: string): Promise<Response> {
    const name = decodeURIComponent(path);
    const visit = new Visit(request, sessions);
    const database = database_at(request.url);
    const app = await world.runtime(database);
    const called = app.called_workflow(name, request.method.toLowerCase());
    if (!called) throw new Refusal(404, 'ClientError', `The app has no workflow ${name} to call`);
    const { event_id, is_open, may_stay_undone } = called;
    const [, token = ''] = /^Bearer (.+)$/i.exec(request.headers.get('authorization') ?? '') ?? [];
    const by_administrator = tokens_of(world.served(database)).includes(digest(token));
    if (!is_open && !by_administrator) {
      throw new Refusal(401, 'Unauthorized', `${name} wants a token of the app`);
    }
    const { host } = host_of({ name: '', visit }, world);
    const asked = await read(request);
    const { parameters, error } = JSON.parse(
      app.given_to(event_id, JSON.stringify(asked), wire_to(host)),
    );
    if (error) return Response.json(error, { status: 400 });
    const one = { event_id, parameters, time_zone: 'UTC', by_administrator };
    const queue = `called ${event_id} ${digest(JSON.stringify([asked.query, asked.body]))}`;
    const [id = ''] = appointments.answer([{ ...one, queue }], { database });
    return reply_with(await planned.outcome_of(id), may_stay_undone);
  }
  return { 'GET /api/1.1/workflow/*': answer, 'POST /api/1.1/workflow/*': answer };
}

async function read(request: Request): Promise<Asked> {
  const text = await request.text();
  const is_form = request.headers
    .get('content-type')
    ?.startsWith('application/x-www-form-urlencoded');
  // They open the app, and are for no workflow to keep.
  const { authorization: _, cookie: __, ...headers } = Object.fromEntries(request.headers);
  return {
    query: fields_of(new URL(request.url).searchParams),
    headers,
    body: is_form ? fields_of(form_of(text)) : text ? json(text) : null,
  };
}

function fields_of(form: URLSearchParams): Asked['query'] {
  const fields = new Map<string, string[]>();
  for (const [name, value] of form) get_or_make(fields, name, () => []).push(value);
  return Object.fromEntries(
    [...fields].map(([name, all]) => [name, all.length > 1 ? all : (all[0] as string)]),
  );
}

function json(text: string): unknown {
  try {
    return parse_exactly(text);
  } catch {
    throw bad_request('The body is no JSON');
  }
}

function reply_with(
  { outcome, error, answer }: PlannedOutcome,
  may_stay_undone: boolean,
): Response {
  if (error) return Response.json(error, { status: 400 });
  if (outcome === 'event_failed' && !may_stay_undone) {
    throw bad_request('The workflow’s condition is not met');
  }
  const { content_type, body = {} } = answer ?? {};
  if (!content_type) return Response.json(body);
  const is_told = !content_type.startsWith('text/') || content_type.includes('charset');
  const headers = {
    'content-type': is_told ? content_type : `${content_type}; charset=utf-8`,
    // What others have written runs no scripts as the app.
    'content-security-policy': 'sandbox',
  };
  return new Response(String(body), { headers });
}
