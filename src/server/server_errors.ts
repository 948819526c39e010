import { KestroError, register_error_class } from '@/u/shared/errors';

/** The client asked for something that can't be given. */
export class ClientError extends KestroError {}

export class NotFound extends KestroError {}

/** The request must go elsewhere. */
export class Redirect extends KestroError {
  readonly status: number;
  readonly url: string;

  constructor(status: number, url: string) {
    super('Redirect', { status, url });
    this.status = status;
    this.url = url;
  }
}

register_error_class('ClientError', (message, args) => new ClientError(message, args));
register_error_class('NotFound', (message, args) => new NotFound(message, args));
register_error_class('Redirect', (_, { status, url }) => new Redirect(Number(status), String(url)));
