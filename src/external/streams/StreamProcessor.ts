/*
 * Turns the chunks of a streamed reply into pieces, each paired with the operations that the
 * definition asks for. A chunk becomes text, goes through the parser of the format if there is
 * one, and each piece is then held against the handlers. The parser keeps what a chunk leaves
 * unfinished, so one processor serves one reply: chunks go in by order of arrival, and processEnd
 * comes last.
 */
import json_logic from 'json-logic-js';
import { INITIAL_TEXT_STREAM_FIELD_KEY, StreamFormat } from '@/constants/streams';
import type {
  StreamHandlerDef,
  StreamOperationDef,
  StreamProcessorDef,
} from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { getStreamParser } from './chunk_parsers';
import { ensureStr } from './stream_utilities';

const PUSH_TEXT: StreamOperationDef[] = [{ type: 'push', field: INITIAL_TEXT_STREAM_FIELD_KEY }];

export interface ProcessedPiece {
  piece: AuthorValue;
  ops: StreamOperationDef[];
}

/** Cuts a reply into pieces, and tells what is to be done with each. */
export class StreamProcessor {
  private readonly def: StreamProcessorDef;
  private readonly parser: ReturnType<typeof getStreamParser>;

  constructor(def: StreamProcessorDef) {
    this.def = def;
    this.parser = getStreamParser(def.format, { parseData: true });
  }

  processChunk(chunk: unknown): ProcessedPiece[] {
    const text = ensureStr(chunk);
    // Without a parser the chunk itself is the piece, and an empty one gives none.
    const pieces = this.parser ? this.parser.parseChunk(text) : text ? [text] : [];
    return pieces.map((piece) => ({ piece, ops: this.processPiece(piece) }));
  }
  processEnd(): ProcessedPiece[] {
    // Only a parser holds text back, so other formats have nothing left to give here.
    const pieces = this.parser?.parseEnd() ?? [];
    return pieces.map((piece) => ({ piece, ops: this.processPiece(piece) }));
  }
  private processPiece(piece: AuthorValue): StreamOperationDef[] {
    // Handlers aren't asked for plain text. Every piece shares this one array, so a caller must
    // not change it.
    if (this.def.format === StreamFormat.Plain) return PUSH_TEXT;
    // Handlers don't exclude one another: the operations of all that apply are joined, in the
    // order of the definition.
    return (this.def.handlers ?? []).filter((one) => applies(one, piece)).flatMap(({ ops }) => ops);
  }
}

function applies({ cond }: StreamHandlerDef, piece: AuthorValue): boolean {
  // Null stands for a handler that takes every piece, so the rule library isn't asked.
  if (cond === null) return true;
  if (cond === undefined) return false;
  try {
    return !!json_logic.apply(cond, piece);
  } catch {
    // A rule that the library doesn't know: what it was meant for can't be told.
    return false;
  }
}
