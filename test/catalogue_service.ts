/** The catalogue of books (`example/server/services/catalogue`) as a service of apps, on phone and server. */
import { StreamFormat, TEXT_STREAM_KTYPE } from '@/constants/streams';
import { APIValue, Call, NoAuth, Service, StructValue } from '@/external';
import { APIStreamKtypePlugin } from '@/external/streams/APIStreamKtypePlugin';
import { getPlainStreamDef } from '@/external/streams/stream_defs';
import { make_text_stream_ktype } from '@/external/streams/text_stream_ktype';
import type { CallRequest } from '@/lang/contracts/service';
import type { StreamProcessorDef } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { register_plugin } from '@/services/shared/plugin_registry';

abstract class BookCall extends Call {
  /**
   * Holds for the calls below unless one turns it off, as `Record` does.
   */
  static can_be_used_as_action = true;
  _must_proxy = true;
}

class Find extends BookCall {
  human = 'Find';
  ktype_id = 'api.catalogue.book';
  /**
   * The first argument is the value that the call is asked of, which this call ignores. The second
   * holds its parameters: number 978-08 gives the path /books/978-08, with `answer` in the query.
   */
  build(_prev: AuthorValue, { number, answer }: AuthorValue): CallRequest {
    const headers = { 'x-api-key': this.get_key('secret') };
    return { path: `/books/${number}`, qs: { answer }, headers };
  }
}
class Search extends BookCall {
  human = 'Search';
  ktype_id = 'api.catalogue.book';
  is_list = true;
  data_container = ['books'];
  build(_prev: AuthorValue, { text }: AuthorValue): CallRequest {
    return { path: '/books', qs: { search: text } };
  }
}
/** Is asked of a book. */
class SameAuthor extends Search {
  override human = 'Same author';
  /**
   * A property of each instance, which hides the `build` method inherited from `Search`. Here the
   * first argument counts: asked of a book by Jane Austen, it searches for that name.
   */
  override build = (book: AuthorValue) => ({
    path: '/books',
    qs: { search: book.child('author').get() },
  });
}
/** Reads a record that the app knows by its number. */
class Record extends BookCall {
  /**
   * Authors don't pick this call. The `record` value of the service names it in
   * `build_call_from_uid`.
   */
  static override can_be_used_as_action = false;
  human = 'Record';
  parameters = { number: {} };
  ktype_id = 'api.catalogue.record';
  build = (_prev: AuthorValue, { number }: AuthorValue) => ({ path: `/books/${number}` });
}
abstract class SummaryCall extends BookCall {
  is_stream = true;
  return_type = 'raw';
}
class Summarize extends SummaryCall {
  human = 'Summarize';
  ktype_id = TEXT_STREAM_KTYPE;
  stream_processor_def = getPlainStreamDef();
  build = (_prev: AuthorValue, { number, answer }: AuthorValue) => ({
    path: `/books/${number}/summary`,
    qs: { pause: 10, answer },
  });
}
/** `place` leads from a piece of the reply to what the service has written. */
const counting = (format: StreamFormat, ...place: string[]): StreamProcessorDef => ({
  format,
  fields: {
    default_stream: { caption: 'text', ret_ktype: TEXT_STREAM_KTYPE },
    words: { caption: 'words', ret_ktype: 'number' },
  },
  handlers: [
    {
      cond: { '!!': { var: [...place, 'text'].join('.') } },
      ops: [{ type: 'push', field: 'default_stream', path: [...place, 'text'] }],
    },
    { cond: null, ops: [{ type: 'assign', field: 'words', path: [...place, 'words'] }] },
  ],
});
class CountLines extends SummaryCall {
  human = 'Count words, told line by line';
  ktype_id = 'api.catalogue.words';
  stream_processor_def = counting(StreamFormat.JSONLines);
  /**
   * The header takes its format from the stream processor, so what is asked for and what is parsed
   * stay the same. It is read when the call is built, not when the instance is made, so a subclass
   * only has to replace the processor.
   */
  build = (_prev: AuthorValue, { number }: AuthorValue) => ({
    path: `/books/${number}/summary`,
    qs: { pause: 10 },
    headers: { accept: this.stream_processor_def.format },
  });
}
class CountEvents extends CountLines {
  override human = 'Count words, told by events';
  /**
   * Here the text lies at parsed.text and the count at parsed.words, where `CountLines` finds both
   * at the top of a piece. The inherited `build` then asks for events.
   */
  override stream_processor_def = counting(StreamFormat.Events, 'parsed');
}

/**
 * Shared by the book and the record, so a book tells the same whether it was searched for or read
 * by its number.
 */
const fields = {
  title: { ret_ktype: 'text' },
  author: { ret_ktype: 'text' },
  pages: { ret_ktype: 'number' },
};
class Catalogue extends Service {
  human = 'Catalogue';
  authenticator = new NoAuth();
  keys = { address: { type: 'client_safe' }, secret: {} };
  base_url = () => this.get_key('address');
  /**
   * These keys are the names that other places use: `record` in `build_call_from_uid`, and
   * `catalogue.same_author`, with the registered name of the service in front, in the book's
   * fields.
   */
  calls = {
    find: Find,
    search: Search,
    same_author: SameAuthor,
    record: Record,
    summarize: Summarize,
    count_lines: CountLines,
    count_events: CountEvents,
  };
  values = {
    book: new StructValue('Book', {
      ...fields,
      same_author: { ret_ktype: '', call: 'catalogue.same_author' },
    }),
    record: new APIValue({
      human: 'Record',
      uid_field: 'number',
      fields: { number: { ret_ktype: 'text' }, ...fields },
      // The uid is the book's number, as `uid_field` says, and becomes the one parameter of
      // `Record`.
      build_call_from_uid: (number) => ({ name: 'record', properties: { number } }),
    }),
    words: new APIStreamKtypePlugin(counting(StreamFormat.JSONLines), { name: 'Words' }),
  };
}
// Runs when the module is imported. The name is also part of the ids above, such as
// api.catalogue.book, so they have to change together.
register_plugin('catalogue', { cls: Catalogue });

class Connector extends Service {
  authenticator = new NoAuth();
  values = { text_stream: make_text_stream_ktype() };
}
register_plugin('apiconnector2', { cls: Connector });
