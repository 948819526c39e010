import type { AuthorValue } from '../src/lang/contracts/values.ts';

type Emit = (event: string, args: unknown) => void;
type Headers = [string, string][] | Record<string, string>;

interface Asked {
  method: string;
  url: string;
  headers: Headers;
  data?: AuthorValue;
}

/** Sends a request as the network lets it, and reads the whole reply. */
export type Ask = (url: string, request: RequestInit) => Promise<{ reply: Response; text: string }>;

const ask_at_once: Ask = async (url, request) => {
  const reply = await fetch(url, request);
  return { reply, text: await reply.text() };
};

/** The native module through which a phone's requests go, and the events that tell of their replies. */
export function networking(emit: Emit, ask = ask_at_once) {
  let last = 0;
  async function send(id: number, { method, url, headers, data }: Asked): Promise<void> {
    try {
      const { reply, text } = await ask(url, { method, headers, body: data?.string });
      emit('didReceiveNetworkResponse', [id, reply.status, Object.fromEntries(reply.headers), url]);
      emit('didReceiveNetworkData', [id, text]);
      emit('didCompleteNetworkResponse', [id, null, false]);
    } catch (failure) {
      emit('didCompleteNetworkResponse', [id, String(failure), false]);
    }
  }
  return {
    abortRequest() {},
    /** iPhones count the requests themselves, and tell the number. */
    sendRequest(
      asked: Asked | string,
      url: string | ((id: number) => void),
      id: number,
      headers: Headers,
      data?: AuthorValue,
    ): void {
      if (typeof asked === 'string') {
        void send(id, { method: asked, url: url as string, headers, data });
        return;
      }
      last += 1;
      (url as (id: number) => void)(last);
      void send(last, asked);
    },
  };
}
