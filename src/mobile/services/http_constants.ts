const numbers = {
  OK: 200,
  BadRequest: 400,
  NotFound: 404,
  TooManyRequests: 429,
  ServerError: 500,
  BadGateway: 502,
  ServiceUnavailable: 503,
  GatewayTimeout: 504,
  /** What a request gives that never reached a server. */
  UserSideNetworkError_0: 0,
  UserSideNetworkError_12017: 12017,
} as const;

type Names = { readonly [N in keyof typeof numbers as (typeof numbers)[N]]: N };

/** Gives the number of a name and the name of a number. */
export const HttpStatusCode = {
  ...numbers,
  ...Object.fromEntries(Object.entries(numbers).map(([name, number]) => [number, name])),
} as typeof numbers & Names;

export const HttpHeaderName = { RetryAfter: 'Retry-After' } as const;
