import type { Reader } from './runtime/host.ts';

/** Of a request of the runtime, which names the page on show and the language that this speaks. */
export const reader_of = (request: Request): Reader => ({
  page_url: page_of(request),
  languages: languages_of(request),
});

/** Of a request for a web page, whose address may ask for a language. */
export const reader_at = (request: Request): Reader => ({
  page_url: request.url,
  languages: [new URL(request.url).searchParams.getAll('lang'), languages_of(request)].flat(),
});

function page_of({ headers }: Request): string | undefined {
  try {
    return decodeURI(headers.get('x-kestro-r') ?? '');
  } catch {
    return undefined;
  }
}

/** Browsers name the one that their user likes best first. */
const languages_of = ({ headers }: Request): string[] =>
  (headers.get('accept-language') ?? '').split(',').map((tag) => tag.replace(/;.*/, '').trim());
