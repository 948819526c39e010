import { bad_request } from '../refusal.ts';

/** One field of a form, or a file. Its content has to be read before the next one. */
interface FormPart {
  name: string;
  /** As it was sent: each client escapes it in its own way. */
  file_name?: string;
  type?: string;
  content: AsyncIterable<Buffer>;
}

const LINE = Buffer.from('\r\n');
/** In bytes. */
const LONGEST_HEAD = 10_000;

const broken = () => bad_request('The body is no form');

/** Reads a body piece by piece, so that a file of any size takes no more memory than a small one. */
class Pieces {
  private readonly chunks: AsyncIterator<Uint8Array>;
  /** What is read and not given yet. A form's first mark begins a line, too. */
  private held: Buffer = LINE;

  constructor(body: AsyncIterable<Uint8Array>) {
    this.chunks = body[Symbol.asyncIterator]();
  }

  /** What comes before the mark, which is left out. */
  async *until(mark: Buffer): AsyncGenerator<Buffer> {
    while (true) {
      const at = this.held.indexOf(mark);
      const end = at < 0 ? Math.max(0, this.held.length - mark.length + 1) : at;
      if (end) yield this.held.subarray(0, end);
      this.held = this.held.subarray(at < 0 ? end : end + mark.length);
      if (at >= 0) return;
      const { value, done } = await this.chunks.next();
      if (done) throw broken();
      this.held = Buffer.concat([this.held, value]);
    }
  }
  async text_until(mark: Buffer): Promise<string> {
    return text_of(this.until(mark), LONGEST_HEAD);
  }
  /** A client that is still sending hears no answer. */
  async read_on(): Promise<void> {
    while (!(await this.chunks.next()).done);
  }
}

/** Gives the parts of a "multipart/form-data" body in their order, to whoever wants them. */
export async function read_form<T>(
  request: Request,
  read: (parts: AsyncGenerator<FormPart>) => Promise<T>,
): Promise<T> {
  const [, quoted, plain] =
    /boundary=(?:"([^"]+)"|([^;\s]+))/i.exec(request.headers.get('content-type') ?? '') ?? [];
  const boundary = quoted ?? plain;
  if (!boundary || !request.body) throw broken();
  const pieces = new Pieces(request.body);
  try {
    return await read(parts_of(pieces, Buffer.from(`\r\n--${boundary}`)));
  } finally {
    await pieces.read_on();
  }
}

async function* parts_of(pieces: Pieces, mark: Buffer): AsyncGenerator<FormPart> {
  await pieces.text_until(mark);
  while (!(await pieces.text_until(LINE)).startsWith('--')) {
    const head = await pieces.text_until(Buffer.from('\r\n\r\n'));
    const [, name] = /^content-disposition:.*?[;\s]name="([^"]*)"/im.exec(head) ?? [];
    if (name === undefined) throw broken();
    const [, file_name] = /^content-disposition:.*?;\s*filename="([^"]*)"/im.exec(head) ?? [];
    const [, type] = /^content-type:\s*(.*?)\s*$/im.exec(head) ?? [];
    const content = pieces.until(mark);
    yield { name, file_name, type, content };
    // What nobody has read is passed over.
    for await (const _ of content);
  }
}

export async function text_of(content: AsyncIterable<Buffer>, most = 100_000): Promise<string> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of content) {
    size += chunk.length;
    if (size > most) throw broken();
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString();
}
