import type { Bench } from './bench.ts';
import { prepare, settle } from './timers.ts';

const PIECES = 8000;
/** 600 kB in all, as the app's server writes them. */
const PIECE = `event: proxy call\ndata: ${'word '.repeat(11)}\n\n`;

/** Follows a call while its text is written; the phone draws after so many pieces. */
async function follow(pieces_per_frame: number) {
  prepare();
  await import('../test/world.ts').then(({ open_world }) => open_world({}));
  const { CallStreamClient } = await import('@/external/streams/CallStreamClient');
  const { getPlainStreamDef } = await import('@/external/streams/stream_defs');
  return () => {
    const call = { ktype_id: 'text', stream_processor_def: getPlainStreamDef() };
    const client = new CallStreamClient(call);
    const target = { responseText: '' };
    for (let piece = 1; piece <= PIECES; piece++) {
      target.responseText += PIECE;
      client.onProgress({ target } as unknown as ProgressEvent);
      if (piece % pieces_per_frame === 0) settle();
    }
    if (client.onEnd().length !== PIECES * 55) throw new Error('Some of the text is lost');
  };
}

const bench: Bench = {
  'a text of 600 kB that arrives in 8,000 pieces, within ten seconds': {
    kestro: () => follow(13),
    'reading at each piece': () => follow(1),
  },
};
export default bench;
