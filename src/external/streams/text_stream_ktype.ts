/*
 * Builds the type plugin for TEXT_STREAM_KTYPE, whose values may be a plain string or a stream
 * object. The readers take a string as it is and ask a stream for its text at each read. Casting
 * and converting hand the value on unchanged, so both forms reach the readers.
 */
import { TEXT_STREAM_KTYPE } from '@/constants/streams';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { getStreamKtypeStates } from './stream_utilities';
import { TextStream } from './TextStream';

const text_message = (field: keyof TextStream['fields'], description: string): MessageSpec => ({
  description,
  section: 'Data Fields',
  ret_ktype: 'text',
  no_frozen_state: true,
  // A string answers for both the text so far and the full text; null or undefined reads as ''.
  fn: (value) => (typeof value === 'string' ? value : (value?.fields[field]() ?? '')),
});

const text_of = (value: AuthorValue): string =>
  typeof value === 'string' ? value : (value?.getText() ?? '');

/** The data type of a text that is still being written, and of the text that it becomes. */
export const make_text_stream_ktype = (): KtypePlugin =>
  build_simple(TEXT_STREAM_KTYPE, {
    messages: {
      text_so_far: text_message('text_so_far', "'s text so far"),
      full_text: text_message('full_text', "'s full text"),
      ...getStreamKtypeStates(),
    },
    display: () => 'text stream',
    // Strings compare by content, but two separate streams differ even when their text is the
    // same.
    equals: (a, b) => a === b,
    get_sample: () => TextStream.getSample(),
    get_kestro_null: () => null,
    runmode_display: text_of,
    convert_to_kestro_instance: (value) => value,
    cast: (value) => value,
    can_sort: false,
    storable: false,
    bindable: false,
    uses_stream: true,
  });
