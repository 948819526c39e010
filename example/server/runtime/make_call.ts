import type { AskedCall, Call, CallOutcome } from '@/lang/contracts/service';
import type { CallStream } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import type { PromiseClass } from '@/u/shared/async/k_async';

/** The stream is told of a call that streams, while it does. */
export function make_call(
  call: Call,
  asked: AskedCall,
  stream: CallStream = () => {},
): PromiseClass<CallOutcome> {
  hide_keys(call.service);
  return call.is_stream ? call.handle_fetch_stream(asked, stream) : call._execute_async(asked);
}

/** A service may quote the key that it refuses: neither logs nor phones are told. */
export function hide_keys(service: AuthorValue): void {
  const lib = or_throw();
  lib.bad_values_in_logs ??= [];
  for (const [name, { type }] of Object.entries<AuthorValue>(service.get_keys())) {
    const key = type === 'client_safe' ? null : service.get_key(name, undefined, true);
    if (typeof key !== 'string' || !key || lib.bad_values_in_logs.includes(key)) continue;
    lib.bad_values_in_logs.push(key);
  }
}
