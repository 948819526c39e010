import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { UnexpectedError } from '@/u/shared/errors';
import type { WorkflowStreamClient } from './WorkflowStreamClient';

type StreamClientFactory = (event: GenericEvent) => WorkflowStreamClient;

let factory: StreamClientFactory | undefined;

/** For what reads the server's streamed replies. */
export function register_stream_client(make: StreamClientFactory): void {
  factory = make;
}

/** One serves all streaming workflows of a batch. */
export function make_stream_client(event: GenericEvent): WorkflowStreamClient {
  if (!factory) throw new UnexpectedError('nothing reads the streamed replies of workflows');
  return factory(event);
}
