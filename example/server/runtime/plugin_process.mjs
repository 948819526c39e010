/*
 * What the process does that runs the code of one server action. Node is given this text: it knows no
 * other module of ours. `plugin_worker` is at the other end of both pipes.
 */
import { read, readSync, writeSync } from 'node:fs';
import { createRequire } from 'node:module';
import { StringDecoder } from 'node:string_decoder';

/** Who asks here stands still until he is answered. */
const AT_ONCE = 3;
/** Who asks here is given a promise. */
const LATER = 4;
const CHUNK = 65_536;

// Node's permissions leave these to all code. With them it could end the server, or debug it.
for (const name of ['kill', '_kill', '_debugProcess', '_debugEnd']) delete process[name];
globalThis.require = createRequire('file:///plugin.js');

// Messages are lines of JSON.

function write(pipe, message) {
  const text = JSON.stringify(message, function (key, value) {
    const whole = this[key];
    return whole instanceof Date ? { kestro: 'date', time: whole.getTime() } : value;
  });
  const bytes = Buffer.from(`${text}\n`);
  for (let sent = 0; sent < bytes.length; ) sent += writeSync(pipe, bytes, sent);
}

const from_server = new Map([
  ['date', ({ time }) => new Date(time)],
  ['thing', make_thing],
  ['list', make_list],
]);
const revive = (line) =>
  JSON.parse(line, (_, value) => from_server.get(value?.kestro)?.(value) ?? value);

/** Gives the function that takes what has come, and gives the lines that are whole by then. */
function line_reader() {
  const decoder = new StringDecoder();
  let rest = '';
  return (bytes) => {
    rest += decoder.write(bytes);
    if (!bytes.includes(10)) return [];
    const lines = rest.split('\n');
    rest = lines.pop();
    return lines;
  };
}

const lines_at_once = line_reader();
function next_line() {
  const bytes = Buffer.alloc(CHUNK);
  while (true) {
    const size = readSync(AT_ONCE, bytes);
    // The server has gone.
    if (!size) process.exit();
    const [line] = lines_at_once(bytes.subarray(0, size));
    if (line !== undefined) return line;
  }
}

const open = new Map();
const lines_later = line_reader();
function listen() {
  const bytes = Buffer.alloc(CHUNK);
  read(LATER, bytes, 0, CHUNK, null, (error, size) => {
    if (error || !size) process.exit();
    for (const line of lines_later(bytes.subarray(0, size))) {
      const { id, value, failure } = revive(line);
      const { resolve, reject } = open.get(id);
      open.delete(id);
      if (failure === undefined) resolve(value);
      else reject(new Error(failure));
    }
    if (open.size) listen();
  });
}

let count = 0;
function ask_later(question) {
  return new Promise((resolve, reject) => {
    open.set(++count, { resolve, reject });
    write(LATER, { id: count, ...question });
    if (open.size === 1) listen();
  });
}

function ask_at_once(question) {
  const answer = remembered(JSON.stringify(question), () => {
    write(AT_ONCE, question);
    return revive(next_line());
  });
  if (answer.failure !== undefined) throw new Error(answer.failure);
  return answer.value;
}

// Older code is given the outcome of its own asynchronous work as a value, too. So it is stopped there,
// and runs again from its start when the outcome is there; what it has asked before is answered as then.

let memory = [];
let position = 0;
let awaited;

function remembered(question, ask) {
  if (memory[position]?.question !== question) {
    memory = memory.slice(0, position);
    memory.push({ question, answer: ask() });
  }
  return memory[position++].answer;
}

function outcome_of(work) {
  const outcome = remembered(String(work), () => {
    const made = { is_there: false };
    made.promise = new Promise((resolve) => {
      work((error, value) => {
        Object.assign(made, { is_there: true, error, value });
        resolve();
      });
    });
    return made;
  });
  if (!outcome.is_there) {
    awaited = outcome.promise;
    throw new Error('The code runs again when this is there');
  }
  if (outcome.error) throw outcome.error;
  return outcome.value;
}

async function run(code, ...given) {
  while (true) {
    position = 0;
    awaited = undefined;
    try {
      const result = await code(...given);
      if (!awaited) return result;
    } catch (error) {
      if (!awaited) throw error;
    }
    await awaited;
  }
}

// What the code is given. The server keeps the things and lists, and knows each by a number.

function make_thing({ ref, id }) {
  const get = (name) => ask({ ref, member: 'get', given: [name] });
  const listProperties = () => ask_at_once({ ref, member: 'listProperties' });
  const thing = { single_api: true, get, listProperties, toJSON: () => ({ kestro: 'thing', ref }) };
  if (!job.gives_promises) return thing;
  return Object.assign(thing, {
    id,
    isKestroThing: true,
    getAll: async () =>
      Object.fromEntries(
        await Promise.all(listProperties().map(async (name) => [name, await get(name)])),
      ),
  });
}

function make_list({ ref }) {
  const length = () => ask({ ref, member: 'length' });
  const get = (start, given) => {
    const length = job.old_server_list ? given - start : given;
    return ask({ ref, member: 'get', given: [start, length] });
  };
  const list = { list_api: true, length, get, toJSON: () => ({ kestro: 'list', ref }) };
  if (!job.gives_promises) return list;
  return Object.assign(list, {
    isKestroList: true,
    getAll: async () => get(0, await length()),
    async *[Symbol.asyncIterator]() {
      const size = await length();
      for (let start = 0; start < size; start += 100) yield* await get(start, 100);
    },
  });
}

/** The options and the reply that code for servers knows. */
function request(options) {
  const {
    url,
    uri = url,
    method,
    headers,
    qs,
    body,
    json,
    form,
    encoding,
  } = typeof options === 'string' ? { url: options } : options;
  const content = form
    ? { type: 'application/x-www-form-urlencoded', text: String(new URLSearchParams(form)) }
    : json && (typeof json === 'object' || body !== undefined)
      ? { type: 'application/json', text: JSON.stringify(json === true ? body : json) }
      : { text: body };
  const sent = {
    url: String(uri),
    method,
    headers: { ...(content.type && { 'content-type': content.type }), ...headers },
    qs,
    body: content.text === undefined ? undefined : Buffer.from(content.text).toString('base64'),
  };
  function received(reply) {
    const bytes = Buffer.from(reply.body, 'base64');
    return { ...reply, body: encoding === null ? bytes : json ? as_json(bytes) : String(bytes) };
  }
  const question = { member: 'request', given: [sent] };
  return job.gives_promises ? ask_later(question).then(received) : received(ask_at_once(question));
}
function as_json(bytes) {
  try {
    return JSON.parse(bytes);
  } catch {
    return String(bytes);
  }
}

const promise_of = (work) =>
  new Promise((resolve, reject) => {
    work((error, value) => (error ? reject(error) : resolve(value)));
  });

function make_context() {
  const of_version = job.gives_promises
    ? {
        v3: { request, async: promise_of },
        getThingById: (id) => ask({ member: 'getThingById', given: [id] }),
        getThingsById: (ids) => ask({ member: 'getThingsById', given: [ids] }),
      }
    : { request, async: outcome_of };
  return {
    keys: job.keys,
    get currentUser() {
      return ask_at_once({ member: 'currentUser' });
    },
    ...of_version,
  };
}

/** Code that asks its context for what only other servers have often fails far from there. */
const lacking = new Set();
const with_hints = (context) =>
  new Proxy(context, {
    get(members, name) {
      if (typeof name === 'string' && !(name in members)) lacking.add(`context.${name}`);
      return members[name];
    },
  });
/** Of where it has failed, only the places in the plugin's code tell its owner something. */
const without_own_code = (stack) =>
  stack
    .split('\n')
    .filter((line) => !/^ +at /.test(line) || line.includes('PLUGIN_'))
    .join('\n');
const hint = () => (lacking.size ? `This server has no ${[...lacking].join(', ')}. ` : '');

const first_line = next_line();
const job = JSON.parse(first_line);
const ask = job.gives_promises ? ask_later : ask_at_once;
try {
  const AsyncFunction = (async () => {}).constructor;
  const code = new (job.gives_promises ? AsyncFunction : Function)(job.vars, job.code);
  const { properties } = revive(first_line);
  write(AT_ONCE, { result: (await run(code, properties, with_hints(make_context()))) ?? null });
} catch (error) {
  write(AT_ONCE, { failure: hint() + without_own_code(String(error?.stack ?? error)) });
}
// Whatever the code has left running.
process.exit();
