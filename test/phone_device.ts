/** What outlives the app on a phone, and the network around it: both are in the hands of a test. */
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import { type Ask, networking } from './phone_network.ts';

type Emit = (event: string, args: unknown) => void;

export class Device {
  /** "deaf": the server does what it is asked, and the phone never hears of it. */
  network: 'up' | 'down' | 'deaf' = 'up';
  /** So much faster the phone's timers run out. */
  readonly speed: number;
  /** What further native modules do. */
  readonly own: Record<string, AuthorValue> = {};
  /** Tells the running app what the device notices. */
  emit: Emit = () => {};
  private readonly stores = new Map<string, Map<string, string>>();
  private readonly cookies = new Map<string, string>();
  private readonly sockets = new Map<number, WebSocket>();

  constructor(speed = 1) {
    this.speed = speed;
  }

  /** Ends all connections: the phone has to notice what it can reach now. */
  change_network(network: Device['network']): void {
    this.network = network;
    if (network === 'down') for (const socket of this.sockets.values()) socket.close();
  }

  /** The native modules that lead out of the phone. */
  modules(emit: Emit): Record<string, AuthorValue> {
    this.emit = emit;
    return {
      ...this.own,
      Networking: this.networking(emit),
      WebSocketModule: this.web_sockets(emit),
    };
  }

  private networking(emit: Emit) {
    const ask: Ask = async (url, request) => {
      if (this.network === 'down') throw new Error('There is no network');
      const headers = new Headers(request?.headers);
      headers.set('cookie', [...this.cookies].map((pair) => pair.join('=')).join('; '));
      const reply = await fetch(url, { ...request, headers });
      const text = await reply.text();
      if (this.network !== 'up') throw new Error('The connection is lost');
      for (const cookie of reply.headers.getSetCookie()) {
        const [, name = '', value = ''] = /^([^=]*)=([^;]*)/.exec(cookie) ?? [];
        this.cookies.set(name, value);
      }
      return { reply, text };
    };
    return networking(emit, ask);
  }

  private web_sockets(emit: Emit) {
    return {
      connect: (url: string, _protocols: unknown, _options: unknown, id: number) => {
        if (this.network === 'down') {
          setTimeout(() => emit('websocketFailed', { id, message: 'There is no network' }));
          return;
        }
        const socket = new WebSocket(url);
        this.sockets.set(id, socket);
        socket.onopen = () => emit('websocketOpen', { id, protocol: '' });
        socket.onmessage = ({ data }) => emit('websocketMessage', { id, type: 'text', data });
        socket.onclose = ({ code, reason }) => emit('websocketClosed', { id, code, reason });
      },
      send: (message: string, id: number) => this.sockets.get(id)?.send(message),
      close: (_code: number, _reason: string, id: number) => this.sockets.get(id)?.close(),
    };
  }

  /** A key-value store of the device. */
  open_store(id: string): AuthorValue {
    const entries = this.stores.get(id) ?? new Map<string, string>();
    this.stores.set(id, entries);
    return {
      getString: (key: string) => entries.get(key),
      set: (key: string, value: string) => entries.set(key, value),
      remove: (key: string) => entries.delete(key),
      getAllKeys: () => [...entries.keys()],
      clearAll: () => entries.clear(),
    };
  }
}
