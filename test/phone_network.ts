import type { AuthorValue } from '../src/lang/contracts/values.ts';

type Emit = (event: string, args: unknown[]) => void;

/** The native module through which a phone's requests go, and the events that tell of their replies. */
export const networking = (emit: Emit) => ({
  abortRequest() {},
  async sendRequest(
    method: string,
    url: string,
    id: number,
    headers: [string, string][],
    data?: AuthorValue,
  ): Promise<void> {
    try {
      const reply = await fetch(url, { method, headers, body: data?.string });
      const text = await reply.text();
      emit('didReceiveNetworkResponse', [id, reply.status, Object.fromEntries(reply.headers), url]);
      emit('didReceiveNetworkData', [id, text]);
      emit('didCompleteNetworkResponse', [id, null, false]);
    } catch (failure) {
      emit('didCompleteNetworkResponse', [id, String(failure), false]);
    }
  },
});
