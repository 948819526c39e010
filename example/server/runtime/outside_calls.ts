/*
 * Answers a phone that needs the result of an outside call, asking what the app's own definition
 * asks at the place the phone names. Within one run, the call is looked up, its arguments are
 * settled and only then is it sent. Where the definition has to be read, its expression is
 * evaluated with a substitute make_call that notes arguments instead of sending them. What the
 * phone sent as arguments then merely picks among those noted.
 */
import is_same from 'fast-deep-equal';
import { dehydrate_tree, rehydrate_tree } from '@/db/hydrate';
import type {
  ProxyCallReply,
  ProxyCallRequest,
  SerializedContext,
} from '@/lang/contracts/api_call';
import type { AskedCall, Call, MakeCall } from '@/lang/contracts/service';
import type { CallStream } from '@/lang/contracts/stream';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { evaluate } from '@/lang/evaluation/expression_eval';
import { S } from '@/lang/json/shrinks';
import { extend, or_throw } from '@/lib';
import { get_plugin } from '@/services/shared/plugin_getter';
import { ExpectedError, NotReadyError } from '@/u/shared/errors';
import { is_record } from '@/u/shared/k_object';
import { make_run, within } from './app.ts';
import { context_of } from './contexts.ts';
import { ShownElements } from './elements.ts';
import type { Host, Reader } from './host.ts';
import { make_call } from './make_call.ts';
import { at_once } from './steps.ts';
import { refuse_calls_in_lists } from './told_lists.ts';

/**
 * Makes a call that a phone's expression reads. The phone only says where it reads it: anybody could
 * use the app's keys otherwise for requests of his own.
 */
export async function call_outside(
  request: ProxyCallRequest & Reader,
  host: Host,
  stream?: CallStream,
): Promise<ProxyCallReply> {
  refuse_calls_in_lists(request);
  const run = make_run(host, request.timezone_string, request);
  // Evaluating and asking both go through within, since either may use or_throw, which has to find
  // this run's context.
  const wait = <T>(fn: () => T) =>
    run.waits.until_ready(
      () => within(run, fn),
      (ask) => within(run, ask),
    );
  const call = within(run, () => find_call(request));
  const asked = await wait(() => what_to_ask(call, request));
  const { ret, properties } = await wait(() =>
    run.waits.get('the call itself', () => make_call(call, asked, stream)),
  );
  return within(run, () => ({ ret: dehydrate_tree(ret), properties: dehydrate_tree(properties) }));
}

function find_call({ service_name, call_name }: ProxyCallRequest): Call {
  const call: Call | undefined = get_plugin(service_name)?.get_call(call_name);
  if (call) return call;
  throw new ExpectedError(`The app has no call ${service_name}.${call_name}`);
}

function what_to_ask(call: Call, request: ProxyCallRequest): AskedCall {
  const { prev, properties = {}, call_location, serialized_context } = request;
  if (call.skip_property_security) {
    const db = or_throw().db_instance();
    return { prev: rehydrate_tree(db, prev), properties: rehydrate_tree(db, properties) };
  }
  if (call_location._raw && 'client_state' in serialized_context) {
    return what_is_read(call, request, serialized_context);
  }
  // With no place to read, a call goes out only if it is no action and takes neither fields nor
  // parameters. Its properties are then empty, whatever the phone sent.
  const { field_names, parameters, can_be_used_as_action } = call as AuthorValue;
  const takes_any = Object.keys({ ...field_names, ...parameters }).length > 0;
  if (!can_be_used_as_action && !takes_any) return { properties: {} };
  throw refusal(call);
}

const refusal = ({ full_name }: Call) =>
  new ExpectedError(`The app does not call ${full_name} there`);

/** Evaluates the expression of the app's own definition up to the call. */
function what_is_read(
  call: Call,
  { call_location, properties, prev }: ProxyCallRequest,
  sent: SerializedContext,
): AskedCall {
  const app = or_throw().app();
  const reading = find_reading(place_of(call_location.current_eval_node), call_location._raw);
  if (!reading) throw refusal(call);

  const { uid_generator = { timestamp: 0, seed: 0 }, random_seed = 0, event_id } = sent;
  const context = context_of(
    {
      client_state: sent.client_state,
      element_id: sent.element_id,
      page_id: call_location.page_id,
      current_date_time: sent.current_date_time,
      run_id: '',
      uid_generator,
      random_seed: Number(random_seed),
      current_wf_params: sent.current_wf_params ?? {},
    },
    event_id ? app.event(event_id) : null,
    new ShownElements(sent.client_state),
  );
  // A list may read it for each of its items. The phone asks for one of these.
  const asked: AskedCall[] = [];
  // Taken before extend puts note in its place. Looked up inside note, it would be note itself,
  // which would call itself without end.
  const { make_call: make_other } = or_throw();
  const note: MakeCall = (other, one) => {
    // Compared by identity, as find_reading hands out the definition's own object. Other calls on
    // the way go to the ordinary make_call, because the arguments looked for may depend on their
    // results.
    if (one.call_location?._raw !== reading.link) return (make_other as MakeCall)(other, one);
    if (other.full_name !== call.full_name) throw refusal(call);
    asked.push({ prev: one.prev, properties: one.properties, context });
    return { ret: null, properties: {} };
  };
  try {
    extend({ make_call: note }, () => at_once(() => evaluate(reading.head, context)));
  } catch (error) {
    // Without the result, what follows may fail.
    if (error instanceof NotReadyError || !asked.length) throw error;
  }
  // As they come out of JSON.
  const sent_arguments = [prev ?? null, properties];
  const wanted = asked.find((one) => {
    const plain = JSON.stringify([
      dehydrate_tree(one.prev) ?? null,
      dehydrate_tree(one.properties),
    ]);
    return is_same(JSON.parse(plain), sent_arguments);
  });
  const [first] = asked;
  if (!first) throw refusal(call);
  // If a list notes arguments for three items and the phone sent those of the second, the second
  // is asked for. If none agrees, the first is. Either way they are the ones evaluated here.
  return wanted ?? first;
}

/** No phone evaluates what stands in backend workflows. */
function place_of(path = ''): StoredJSON {
  // Empty names lead nowhere: what follows them is looked up all the same.
  const [first] = path.split('.').filter(Boolean);
  if (first === 'api') return undefined;
  const place = or_throw().app().json.by_path(path)._raw();
  // A copy, so that the app's definition keeps its workflows. It is shallow: the parts below stay
  // the same objects, on which the comparison in note relies.
  return first ? place : { ...place, api: undefined };
}

interface Reading {
  link: StoredJSON;
  /** Where the chain begins whose link it is. */
  head: StoredJSON;
}

/**
 * Searches depth first and returns the first equal link. The head stays the same along S.next and
 * starts anew at any other key: for a chain A, next B, a search for B gives B as link and A as
 * head. Evaluation has to begin at A, since B alone lacks what comes before it.
 */
function find_reading(place: StoredJSON, raw: StoredJSON, head = place): Reading | undefined {
  if (!is_record(place)) return undefined;
  if (place[S.type] === raw[S.type] && is_same(place, raw)) return { link: place, head };
  for (const [key, part] of Object.entries(place)) {
    const found = find_reading(part, raw, key === S.next ? head : part);
    if (found) return found;
  }
  return undefined;
}
