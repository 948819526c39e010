/** What is read of a request's options. Callers shared with web pages pass more. */
export interface AjaxOptions {
  url?: string;
  type?: string;
  contentType?: string | false;
  /** A content type among them replaces the option above. */
  headers?: Record<string, string>;
  /** Copied onto the platform's request before it is sent. */
  xhrFields?: {
    withCredentials?: boolean;
    onprogress?: ((event: ProgressEvent) => void) | null;
  };
  /** "text" gives the reply as it stands; it is read as JSON otherwise. */
  dataType?: string;
  data?: XMLHttpRequestBodyInit | null;
  /** Makes the platform's request, for whoever listens before it is sent. */
  xhr?: () => XMLHttpRequest;
  [ignored: string]: unknown;
}

type OnDone = (value: unknown, status: number, request: AjaxRequest) => void;
type OnFail = (request: AjaxRequest, status: number, error_text: string) => void;

/** The platform's request. Callbacks may be added at any time; each runs once, in order. */
export interface AjaxRequest extends XMLHttpRequest {
  done(callback: OnDone): AjaxRequest;
  fail(callback: OnFail): AjaxRequest;
}

type Outcome = { value: unknown } | { status: number; error_text: string };

export function ajax(url: string, options?: AjaxOptions): AjaxRequest;
export function ajax(options: AjaxOptions): AjaxRequest;
export function ajax(first: string | AjaxOptions, second: AjaxOptions = {}): AjaxRequest {
  const options = typeof first === 'string' ? second : first;
  const url = typeof first === 'string' ? first : (first.url ?? '');

  const request = (options.xhr?.() ?? new XMLHttpRequest()) as AjaxRequest;
  const outcome = new Promise<Outcome>((resolve) => {
    request.addEventListener('load', () => resolve(read(request, options.dataType)));
    // Without a load, it was a network failure or an abort. The request can't tell: on a phone it
    // keeps the status of a reply that broke off.
    request.addEventListener('loadend', () => resolve({ status: 0, error_text: '' }));
  });
  request.done = (callback) => {
    after(outcome, (end) => {
      if ('value' in end) callback(end.value, request.status, request);
    });
    return request;
  };
  request.fail = (callback) => {
    after(outcome, (end) => {
      if ('status' in end) callback(request, end.status, end.error_text);
    });
    return request;
  };

  request.open(options.type ?? 'GET', url, true);
  Object.assign(request, options.xhrFields);
  const headers = new Headers(options.headers);
  if (options.contentType && !headers.has('Content-Type')) {
    headers.set('Content-Type', options.contentType);
  }
  headers.forEach((value, name) => {
    request.setRequestHeader(name, value);
  });
  // A browser tells of what it sends only where this was asked for before.
  request.upload;
  request.send(options.data || null);
  return request;
}

function read({ status, statusText, responseText }: XMLHttpRequest, dataType?: string): Outcome {
  const succeeded = (status >= 200 && status < 300) || status === 304;
  // React Native has no status texts.
  if (!succeeded) return { status, error_text: statusText ?? '' };
  if (dataType === 'text') return { value: responseText };
  try {
    return { value: JSON.parse(responseText) };
  } catch {
    return { status, error_text: 'Parse error' };
  }
}

/** A published app tells nobody of a failure inside a promise, so a callback's is thrown outside. */
function after(outcome: Promise<Outcome>, callback: (end: Outcome) => void): void {
  outcome.then(callback).catch((error) => {
    setTimeout(() => {
      throw error;
    });
  });
}
