import { init } from '@/geolocation/geolocation_service';
import type { AuthorValue } from '@/lang/contracts/values';
import type { Host } from './host.ts';

/** Addresses, their parts and their time zones are looked up here as they are on phones, but at once. */
export function look_up_places(ask: Host['ask_maps']): void {
  const answer = (query: Parameters<Host['ask_maps']>[0]): AuthorValue => {
    const reply = ask(query) as AuthorValue;
    return reply.status === 'OK' ? reply : undefined;
  };
  init('server', {
    localization_hasher: JSON.stringify,
    request_geocode(parameters, to_address, store) {
      const found = answer(parameters)?.results[0];
      store(found ? to_address(found) : null);
      // A server runs for months, and meets the addresses of all users.
      queueMicrotask(() => store(undefined));
    },
    request_timezone: answer,
    request_autocomplete: (parameters, take) => take(answer(parameters)?.predictions ?? []),
  });
}
