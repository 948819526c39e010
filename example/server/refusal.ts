/** A request that can't be granted. The phone builds an error of the same class from the reply. */
export class Refusal extends Error {
  readonly status: number;
  readonly error_class: string;

  constructor(status: number, error_class: string, message: string) {
    super(message);
    this.status = status;
    this.error_class = error_class;
  }
}

export function error_reply(error: unknown): Response {
  const { status, error_class, message } =
    error instanceof Refusal
      ? error
      : { status: 500, error_class: 'UnexpectedError', message: String(error) };
  return Response.json({ error_class, message, args: {} }, { status });
}
