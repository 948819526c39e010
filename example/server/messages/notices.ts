import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { WebSocket, WebSocketServer } from 'ws';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import { in_turns } from '../turns.ts';

/** Its name, and parts that say what it is about. */
type Topic = [name: string, ...parts: string[]];

/** What the server knows of a topic: its own name for it, and how new the last news are. */
export interface Subject {
  subject: string;
  /** Milliseconds since the epoch; 0 when nothing is known. */
  version: number;
  /** For who subscribes too late to have heard of it. */
  message?: string;
}

/** In bytes. A phone with many things sends their topics a thousand at a time. */
const LONGEST_MESSAGE = 1_000_000;
/** Of one connection. What is beyond is not told there. */
const MOST_TOPICS = 50_000;
/** In bytes, of what waits for somebody to read it. That all its things are old, a phone hears in 10 MB. */
const MOST_UNREAD = 30_000_000;
/** In characters. */
const LONGEST_TOPIC = 1000;
/** In milliseconds. Proxies end a connection that was silent for a minute. */
const LONGEST_SILENCE = 30_000;

/**
 * Tells phones over a WebSocket what changed. A phone sends its subscriptions, each with the version
 * that it holds; when the server knows a newer one, or has lost sight of the topic, it says so at
 * once. The first message to a phone is the time here, and it comes again before the connection is silent
 * for long: a phone would take it for lost, and subscribe to everything anew.
 */
export function notices(topics: Record<string, (...parts: string[]) => Subject | undefined>) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE });
  const subscribers = new Map<string, Map<WebSocket, Topic>>();

  /** `own` are the subjects of which the socket is told. */
  function subscribe(socket: WebSocket, own: Set<string>, topic: Topic, version: number): void {
    const [name, ...parts] = topic;
    if (!Object.hasOwn(topics, name) || topic.join().length > LONGEST_TOPIC) return;
    const known = topics[name]?.(...parts);
    if (!known) {
      send(socket, { topic, stale: true });
      return;
    }
    if (own.size >= MOST_TOPICS && !own.has(known.subject)) return;
    own.add(known.subject);
    get_or_make(subscribers, known.subject, () => new Map()).set(socket, topic);
    const { version: newest, message } = known;
    if (newest > version) send(socket, { topic, version: newest, message });
  }

  function* subscribe_all(socket: WebSocket, own: Set<string>, text: string) {
    try {
      for (const [topic, version] of JSON.parse(text)) {
        yield;
        if (socket.readyState !== WebSocket.OPEN) return;
        subscribe(socket, own, topic, version);
      }
    } catch {
      socket.close(1007, 'Expected a list of topics, each with a version');
    }
  }
  /** After a restart all phones come at once, each with all that it holds. Others have their turns. */
  let subscribed = Promise.resolve();

  sockets.on('connection', (socket) => {
    const own = new Set<string>();
    tell_time(socket);
    // What is no WebSocket frame closes the connection. Unheard, it would end the server.
    socket.on('error', () => socket.terminate());
    socket.on('message', (text) => {
      // What it says next waits there.
      socket.pause();
      subscribed = subscribed
        .then(() => in_turns(subscribe_all(socket, own, String(text))))
        .then(() => socket.resume());
    });
    socket.on('close', () => {
      for (const subject of own) {
        const all = subscribers.get(subject);
        if (all?.delete(socket) && !all.size) subscribers.delete(subject);
      }
    });
  });

  const clock = setInterval(() => sockets.clients.forEach(tell_time), LONGEST_SILENCE);

  return {
    publish({ subject, version, message }: Subject): void {
      for (const [socket, topic] of subscribers.get(subject) ?? []) {
        send(socket, { topic, version, message });
      }
    },
    /** What phones hear of at the moment. */
    subjects: (): string[] => [...subscribers.keys()],
    connect(request: IncomingMessage, socket: Duplex, head: Buffer): void {
      sockets.handleUpgrade(request, socket, head, (opened) => sockets.emit('connection', opened));
    },
    close(): void {
      clearInterval(clock);
      for (const socket of sockets.clients) socket.terminate();
    },
  };
}

const tell_time = (socket: WebSocket): void => send(socket, { time: Date.now() });
function send(socket: WebSocket, message: object): void {
  if (socket.bufferedAmount > MOST_UNREAD) socket.terminate();
  else socket.send(JSON.stringify(message));
}
