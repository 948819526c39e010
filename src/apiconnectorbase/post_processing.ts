/*
 * Turns the raw reply of a service into the value of a call. The data type picks a reader from a
 * table, and the reader gives either a value or a refusal. The wrapping step then throws the
 * refusal or, for calls that want errors as data, lets its status and text replace those of the
 * reply. A reply already marked as an error has its secrets masked before the reader sees it.
 */
import { text_of } from '@/external/response_to_data';
import type { ApiCallDefinition } from '@/lang/contracts/api_definition';
import type { CallReply, CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { traceSpan } from '@/monitoring/apm';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import { parse_exactly } from '@/u/shared/exact_json';
import { decode_uri_component } from '@/u/shared/uri';
import { is_json_text } from './is_json_text';
import { xml_to_json } from './xml';

interface Information
  extends Pick<
    ApiCallDefinition,
    'data_type' | 'api_human' | 'name' | 'get_headers' | 'wrap_error'
  > {
  /** The address as the definition has it. */
  passed_url?: string;
  /**
   * Brings the headers along with the body, as get_headers does.
   */
  is_stream?: boolean;
  returned_an_error?: boolean;
  /** What the service has said, as others may read it. */
  quote?: (text: string) => string;
}

interface Asked {
  properties: AuthorValue;
  reply: CallReply;
  request: CallRequest;
  call: Information;
  initialize: boolean;
}

/** What the reply gives, or the refusal that stands in its place for calls that want to see those. */
interface Given {
  value?: AuthorValue;
  refusal?: { message: string; status: number; status_message: string; display: string };
}

type Read = (asked: Asked) => Given;

const as_it_is = (text: string) => text;

const as_text: Read = ({ reply }) => ({ value: text_of(reply.body ?? '') });

/**
 * A data type without an entry here, undefined included, is read as JSON. The arrow function
 * as_text has to stand above this table, while read_xml and read_file are hoisted.
 */
const readers = new Map<unknown, Read>([
  ['XML', read_xml],
  ['image', read_file],
  ['file', read_file],
  ['text', as_text],
  ['number', as_text],
  ['stream', as_text],
  ['empty', () => ({ value: null })],
]);

/** Makes the value of a call out of the raw reply. */
export default function post_processing(
  properties: AuthorValue,
  reply: CallReply,
  request: CallRequest,
  call: Information,
  initialize = false,
): AuthorValue {
  const length = (part: AuthorValue) => part?.length ?? 0;
  const sizes = { request_bytes: length(request.body), response_bytes: length(reply.body) };
  return traceSpan('post processing', sizes, () => {
    const read = readers.get(call.data_type) ?? read_json;
    return wrap({ properties, reply, request, call, initialize }, read);
  });
}

/** Its fields reach phones as data. */
function without_secrets(asked: Asked): Asked {
  const { quote = as_it_is } = asked.call;
  const { reply } = asked;
  // Masking comes before parsing, so what quote takes out is absent from the parsed value too. The
  // body becomes text here even if it came as bytes; the caller's reply is copied, not changed.
  return { ...asked, reply: { ...reply, body: quote(text_of(reply.body ?? '')) } };
}

function wrap(given: Asked, read: Read): AuthorValue {
  const asked = given.call.returned_an_error ? without_secrets(given) : given;
  const { call, initialize } = asked;
  const { quote = as_it_is } = call;
  const { value, refusal } = read(asked);
  // Past this point a refusal can only go out as data.
  if (refusal && !call.wrap_error) {
    throw new OwnerError(refusal.message, { display: refusal.display, is_for_owner: true });
  }
  // The status of the refusal replaces that of the service: a page that came with 200 is told as
  // 500, with the page as its body.
  const reply: CallReply = refusal
    ? {
        ...asked.reply,
        statusCode: refusal.status,
        statusMessage: refusal.status_message,
        body: refusal.display,
      }
    : asked.reply;
  const has_headers = call.get_headers || call.is_stream;
  // The bare value is given unless headers or errors were asked for. A reply of 1 gives 1, but
  // with get_headers it gives an object whose body is 1.
  if (!has_headers && !call.wrap_error) return value;

  const returned_an_error = !!refusal || !!call.returned_an_error;
  // A refusal found by a reader can hold text of a reply that was not masked beforehand, so the
  // text is quoted here as well.
  const error = () => ({
    status_code: reply.statusCode,
    status_message: reply.statusMessage,
    body: quote(text_of(reply.body ?? '')),
  });
  // Spreading false adds nothing, so keys that were not asked for are absent. While initializing,
  // error is there even after a success, which shows its shape.
  return {
    body: value,
    ...(call.wrap_error && (initialize || returned_an_error) && { error: error() }),
    ...(call.wrap_error && { returned_an_error }),
    ...(has_headers && { headers: reply.headers }),
  };
}

/** Such a service has told by itself what is wrong, and its status stands. */
const is_refused = ({ statusCode }: CallReply) => statusCode < 200 || statusCode > 299;

function read_xml({ reply, call }: Asked): Given {
  try {
    return { value: xml_to_json(text_of(reply.body)) };
  } catch {
    // The value stays undefined and no refusal is made, so a 401 that comes with JSON in place of
    // XML is still told as 401, not as 400.
    if (is_refused(reply)) return {};
    const display = `There was an issue parsing the XML body for the call ${call.api_human} - ${call.name}`;
    const status_message = 'Issue Parsing XML';
    return { refusal: { message: 'issue parsing XML', status: 400, status_message, display } };
  }
}

function read_json({ reply, call, initialize }: Asked): Given {
  const { body, statusCode } = reply;
  // With status 202 an empty body stands for an empty object, so it raises no complaint while
  // initializing.
  const text = text_of(statusCode === 202 && !body?.length ? '{}' : (body ?? '')).trim();
  try {
    return { value: parse_exactly(text) };
  } catch (original) {
    // A running call goes on with an empty object when the text cannot be parsed. While
    // initializing it throws, unless the call wants both headers and errors as data.
    if (!initialize || (call.get_headers && call.wrap_error)) {
      // With wrap_error and status 200, "Accepted" gives an empty object and no error, while a
      // text that begins with "<" becomes a refusal.
      const hides_failure = call.wrap_error && is_page(text) && !is_refused(reply);
      return { value: {}, ...(hides_failure && { refusal: unreadable(text) }) };
    }
    const what = text ? 'a non-object' : 'an empty body';
    const message = `The API call returns ${what} and you picked JSON. Please check.`;
    throw new OwnerError(message, { display: message, original });
  }
}

/** Many services say "ok" or "Accepted" in plain words when they have done what they were asked. */
const is_page = (text: string) => text.startsWith('<');

/** Whoever looks at the status alone must not take a page in place of the data for success. */
const unreadable = (text: string): Given['refusal'] => ({
  message: 'Error parsing response data',
  status: 500,
  status_message: 'Error parsing response data',
  display: text,
});

/** A service that has no file for the app tells so in JSON, or sends nothing. */
function read_file({ properties, reply, request, call, initialize }: Asked): Given {
  const text = text_of(reply.body ?? '');
  // Nothing is stored then, and the value is undefined.
  if (!text || is_refused(reply)) return {};
  const { quote = as_it_is } = call;
  // Any text that parses counts as an answer in words, even a bare number.
  if (is_json_text(text)) {
    const display = `There was an issue getting the file for the call ${call.api_human} - ${call.name}. See the response ${quote(text)}`;
    const status_message = 'Issue Getting File For Call';
    return {
      refusal: { message: 'Issue getting file for call', status: 400, status_message, display },
    };
  }
  // The host is asked for only once there is something to store, so empty and refused replies get
  // by without one.
  const { call_host, appname, app_version } = or_throw();
  if (!call_host) throw new UnexpectedError('Only the app’s server keeps files');
  const { body, headers } = reply;
  // Bytes are stored as they came; a body of text is encoded first. The app's name and version in
  // the properties go before those of the lib.
  const value = call_host.store_file({
    name: initialize ? `api_initialize_${call.data_type}` : file_name(reply, request, call),
    content_type: headers?.['content-type'],
    body: body instanceof Uint8Array ? body : new TextEncoder().encode(text),
    appname: properties?.appname ?? appname(),
    app_version: properties?.app_version ?? app_version(),
  });
  return { value };
}

/**
 * The header's filename goes first, then the last piece of the path in the first address that
 * parses. A path of /covers/emma.png gives emma.png, without the query; a path of / has no pieces
 * and gives root_file.
 */
function file_name(
  { headers }: CallReply,
  { url }: CallRequest,
  { passed_url }: Information,
): string {
  const told = headers?.['content-disposition'] ?? '';
  // A quoted name may hold spaces and semicolons; a plain one ends at the first of either.
  const [, quoted, plain] = /filename="([^"]+)"|filename=([^";\s]+)/i.exec(told) ?? [];
  const name = quoted ?? plain;
  if (name) return name;
  const address = [url, passed_url].find((one) => one && URL.canParse(one));
  const pieces = address ? new URL(address).pathname.split('/') : [];
  return decode_uri_component(pieces.filter(Boolean).at(-1) ?? 'root_file');
}
