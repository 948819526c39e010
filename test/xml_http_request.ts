import { type ClientRequest, type IncomingMessage, STATUS_CODES, request as send } from 'node:http';

/** What the servers have given, by host and name. */
const cookies = new Map<string, Map<string, string>>();

/**
 * A phone's request object over Node's HTTP, as far as the runtime uses it. When a reply breaks off,
 * its status stays and its text says what went wrong; a browser's object forgets both. Its own
 * members are hard-private: the runtime adds members to each request.
 */
export class NodeXMLHttpRequest extends EventTarget {
  status = 0;
  statusText = '';
  responseText = '';
  withCredentials = false;
  onprogress: ((event: Event) => void) | null = null;

  constructor() {
    super();
    this.addEventListener('progress', (event) => this.onprogress?.(event));
  }

  #method = 'GET';
  #url = '';
  #headers: Record<string, string> = {};
  #request?: ClientRequest;
  #reply?: IncomingMessage;
  #ended = false;
  /** A phone tells of a reply's parts only where this was asked for before the request was sent. */
  #tells_parts = false;

  open(method: string, url: string): void {
    this.#method = method.toUpperCase();
    this.#url = url;
  }

  setRequestHeader(name: string, value: string): void {
    this.#headers[name] = value;
  }

  getResponseHeader(name: string): string | null {
    return [this.#reply?.headers[name.toLowerCase()] ?? []].flat().join(', ') || null;
  }

  getAllResponseHeaders(): string {
    const headers = Object.entries(this.#reply?.headers ?? {});
    return headers.map(([name, value]) => `${name}: ${value}\r\n`).join('');
  }

  send(body?: string | Buffer | FormData | null): void {
    if (body instanceof FormData) {
      const form = new Response(body);
      this.setRequestHeader('Content-Type', form.headers.get('Content-Type') ?? '');
      form.arrayBuffer().then((bytes) => this.send(Buffer.from(bytes)));
      return;
    }
    const known = [...(cookies.get(new URL(this.#url).host) ?? [])];
    const headers = {
      ...this.#headers,
      ...(known.length > 0 && { Cookie: known.map((pair) => pair.join('=')).join('; ') }),
      ...(body && { 'Content-Length': Buffer.byteLength(body) }),
    };
    this.#tells_parts = !!this.onprogress;
    this.#request = send(this.#url, { method: this.#method, headers }, (reply) =>
      this.#receive(reply),
    );
    this.#request.on('error', (error) => this.#fail(error));
    this.#request.end(body ?? undefined);
  }

  abort(): void {
    if (!this.#request || this.#ended) return;
    this.status = 0;
    this.statusText = '';
    this.responseText = '';
    this.#reply = undefined;
    this.#end('abort');
    this.#request.destroy();
  }

  #receive(reply: IncomingMessage): void {
    this.#reply = reply;
    const jar = cookies.get(new URL(this.#url).host) ?? new Map();
    for (const cookie of reply.headers['set-cookie'] ?? []) {
      const [, name = '', value = ''] = /^([^=]*)=([^;]*)/.exec(cookie) ?? [];
      cookies.set(new URL(this.#url).host, jar.set(name, value));
    }
    this.status = reply.statusCode ?? 0;
    this.statusText = reply.statusMessage ?? STATUS_CODES[this.status] ?? '';
    reply.setEncoding('utf8');
    reply.on('data', (text: string) => {
      this.responseText += text;
      if (this.#tells_parts) this.dispatchEvent(new Event('progress'));
    });
    reply.on('error', (error) => this.#fail(error));
    reply.on('end', () => this.#end('load'));
  }

  #fail(error: Error): void {
    if (this.#ended) return;
    this.responseText = error.message;
    this.#end('error');
  }

  #end(event: string): void {
    if (this.#ended) return;
    this.#ended = true;
    this.dispatchEvent(new Event(event));
    this.dispatchEvent(new Event('loadend'));
  }
}
