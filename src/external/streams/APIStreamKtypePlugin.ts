/*
 * Describes the value of a streaming call by a table of messages that the constructor builds once:
 * one for each field of the stream definition, and those that tell the stream's state. Lookups by
 * name read that table. Values themselves go through casting and conversion unchanged.
 */
import { StaticObject } from '@/db/values/StaticObject';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { StreamProcessorDef } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { own, to_object } from '@/u/shared/k_object';
import { getStreamKtypeStates } from './stream_utilities';

/** The data type of what a streaming call gives, with the fields that its definition names. */
export class APIStreamKtypePlugin implements KtypePlugin {
  readonly storable = false;
  readonly uses_stream = true;
  readonly human: string;
  /** Set by the service that owns the type. */
  name?: string;
  full_name?: string;
  private readonly messages: Record<string, MessageSpec>;

  constructor({ fields }: StreamProcessorDef, { name }: { name?: string }) {
    this.human = name ?? 'API Stream';
    // The state messages are spread last, so one of them replaces a field's message of the same
    // name.
    this.messages = {
      ...to_object(
        Object.entries(fields ?? {}).map(([field, { caption, ret_ktype }]) => [
          field,
          {
            description: `'s ${caption}`,
            section: 'Data Fields',
            ret_ktype,
            no_frozen_state: true,
            // The value has two shapes. A StaticObject holds its fields as plain data; a live one
            // is asked through StreamFields.get, which checks the type and holds back anything but
            // texts until the stream ends. No value gives undefined.
            fn: (value: AuthorValue) =>
              value instanceof StaticObject
                ? own(value.data?.fields, field)
                : value?.fields.get(field, ret_ktype),
          },
        ]),
      ),
      ...getStreamKtypeStates(),
    };
  }

  display(): string {
    return this.human;
  }
  get_message_names(): string[] {
    return Object.keys(this.messages);
  }
  get_message(name: string): MessageSpec | undefined {
    return own(this.messages, name);
  }
  convert_to_kestro_instance(value: AuthorValue): AuthorValue {
    return value;
  }
  cast(value: AuthorValue): AuthorValue {
    return value;
  }
  editable(): boolean {
    return false;
  }
  debugging_display(): string {
    return '(Data stream from an API)';
  }
  get_kestro_null(): null {
    return null;
  }
}
