import type { Handler, Routes } from './answer.ts';
import {
  anything,
  body_of,
  number,
  optional,
  record,
  type Shape,
  table,
  text,
  truth,
} from './body.ts';

/** An order for the next `times` requests to `path` (once, unless told otherwise). */
export interface Order {
  /** Without the server's address and the version, as in "/user/hi". A query is not compared. */
  path: string;
  times?: number;
  /** Milliseconds to wait before anything else happens. */
  delay?: number;
  /** The connection closes without a reply. */
  drop?: boolean;
  /** The connection closes in the middle of the reply. */
  cut?: boolean;
  /** Given with any of these, the reply is made of them; else the request is answered as usual. */
  status?: number;
  headers?: Record<string, string>;
  body?: unknown;
}

const order: Shape<Order> = record({
  path: text,
  times: optional(number),
  delay: optional(number),
  drop: optional(truth),
  cut: optional(truth),
  status: optional(number),
  headers: optional(table(text)),
  body: anything,
});

/**
 * The server behaves badly when it is told to: by whoever started it through `misbehave` and, where it
 * was started for tests (`FOR_TESTS=1 npm start`), by anybody on its machine through "POST /misbehave",
 * which takes an order as JSON. This has the next three heartbeats refused:
 *
 *     curl localhost:8400/misbehave -d '{"path":"/user/hi","times":3,"status":503}'
 */
export function misbehaviour() {
  const orders: Order[] = [];

  const misbehave = (order: Order) => void orders.push({ ...order });

  const routes: Routes = {
    'POST /misbehave': async (request) => {
      misbehave(await body_of(request, order));
      return Response.json({});
    },
  };

  /** Carries out the order for this path, if there is one, around the ordinary answer. */
  async function answer(path: string, usual: () => ReturnType<Handler>): Promise<Response> {
    const order = orders.find((one) => one.path === path);
    if (!order) return usual();
    order.times = (order.times ?? 1) - 1;
    if (order.times <= 0) orders.splice(orders.indexOf(order), 1);

    if (order.delay) await new Promise((resolve) => setTimeout(resolve, order.delay));
    if (order.drop) return new Response(broken_off(''));
    const { status, headers, body } = order;
    const response =
      status || headers || body !== undefined ? reply(status, headers, body) : await usual();
    if (!order.cut) return response;
    const text = await response.text();
    return new Response(broken_off(text.slice(0, text.length / 2) || ' '), response);
  }

  return { misbehave, routes, answer };
}

function reply(status = 200, headers: Record<string, string> = {}, body: unknown = {}): Response {
  const bodiless = [204, 205, 304].includes(status);
  return new Response(bodiless ? null : typeof body === 'string' ? body : JSON.stringify(body), {
    status,
    headers: { 'content-type': 'application/json', ...headers },
  });
}

/** A body that fails after its text: the server then closes the connection. */
function broken_off(text: string): ReadableStream<Uint8Array> {
  return new ReadableStream({
    start(controller) {
      if (text) controller.enqueue(new TextEncoder().encode(text));
    },
    // A failure before the first text is taken would drop that text as well.
    pull(controller) {
      setTimeout(() => controller.error(new Error('Told to break off')), text ? 5 : 0);
    },
  });
}
