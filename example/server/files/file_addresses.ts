import type { Routes } from '../answer.ts';
import type { Kept } from '../data/kept_records.ts';

/** Of a file that some server of this kind keeps. */
const ADDRESS =
  /(?:https?:)?\/\/[^/\s"'\\<>()]+\/storage\/([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})(?=\/)/g;

/** Gives the text with the addresses of the server's own files as they are at that origin, or for everybody. */
export type WithFiles = (text: string, origin?: string) => string;

/** Whatever the server was called when somebody uploaded a file, its key finds it. `url` is where it is now. */
export const with_files_at =
  (url: string, own: Kept<unknown>): WithFiles =>
  (text, origin = url) =>
    text.includes('/storage/')
      ? text.replace(ADDRESS, (address, key) => {
          const right = `${origin}/storage/${key}`;
          return address !== right && own.get(key) ? right : address;
        })
      : text;

/**
 * Whoever asks gets files from where he himself has reached the server: there it surely is for him, and there it
 * knows him, if they are private. `url` is where the files are in the answers.
 */
export const told_at_hand = (routes: Routes, with_files: WithFiles, url: string): Routes =>
  Object.fromEntries(
    Object.entries(routes).map(([address, answer]) => [
      address,
      async (request, path) => {
        const response = await answer(request, path);
        const { origin } = new URL(request.url);
        if (origin === url || !response.body) return response;
        const body = response.body
          .pipeThrough(new TextDecoderStream())
          .pipeThrough(changed_by((text) => with_files(text, origin)))
          .pipeThrough(new TextEncoderStream());
        return new Response(body, response);
      },
    ]),
  );

/** Changes a text while it comes. No address has a quotation mark or a line's end within it, so it is cut there. */
function changed_by(change: (text: string) => string): TransformStream<string, string> {
  let rest = '';
  return new TransformStream({
    transform(piece, controller) {
      const end = Math.max(piece.lastIndexOf('"'), piece.lastIndexOf('\n')) + 1;
      if (end) {
        controller.enqueue(change(rest + piece.slice(0, end)));
        rest = '';
      }
      rest += piece.slice(end);
    },
    flush: (controller) => controller.enqueue(change(rest)),
  });
}
