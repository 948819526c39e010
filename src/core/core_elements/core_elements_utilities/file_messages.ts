/*
 * Builds the operators that workflows and expressions can apply to a file's address. Values that
 * aren't text give the null of the result type. The operators marked with only_server_knows yield
 * a stand-by result or null here, and their real result is the server's.
 */
import {
  is_empty,
  is_not_empty,
  only_server_knows,
} from '@/core/core_ktypes/utilities/common_messages';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_file_cdn_url } from '@/shared/file_cdn';
import { cast_to_string, is_url } from '@/u/shared/k_string';
import { decode_uri_component } from '@/u/shared/uri';

/**
 * Keeps an operator out of every place that isn't a step of one of these two kinds of workflow.
 */
const only_in_workflows = ({ owner_type }: { owner_type?: string }) =>
  owner_type === 'Workflow' || owner_type === 'BackendWorkflow';

/** Operators of uploaded files and of images: a value is the address of the file. */
export function get_file_messages(ktype_id: string): Record<string, MessageSpec> {
  return {
    is_empty: is_empty(),
    is_not_empty: is_not_empty(),
    file_name: {
      description: "'s file name",
      section: 'Operators',
      ret_ktype: 'text',
      fn(value) {
        if (typeof value !== 'string') return this.ret_ktype_null();
        // The query goes first, since it may hold slashes too: '/a/my%20cat.png?x=b/c' becomes
        // '/a/my%20cat.png' and then 'my cat.png'. Without a slash lastIndexOf gives -1, and the
        // slice from 0 keeps the whole text.
        const path = value.replace(/[?#].*/s, '');
        return decode_uri_component(path.slice(path.lastIndexOf('/') + 1));
      },
    },
    url: {
      description: "'s URL",
      section: 'Operators',
      ret_ktype: 'text',
      fn: cast_to_string,
    },
    // The server copies an outside file. What the phone gives must not stand in for the copy.
    saved_s3: {
      description: ':saved to Kestro Storage',
      section: 'Other Operators',
      ret_ktype: ktype_id,
      spot_data: 'SlidableAtom',
      field_names: { file_name_override: { optional: true } },
      filter_context: only_in_workflows,
      no_frozen_state: only_server_knows,
      fn(value) {
        return saved_address(value) ?? this.ret_ktype_null();
      },
    },
    // Computed by the server only.
    to_base64: {
      description: ':encoded in base64',
      section: 'Other Operators',
      ret_ktype: 'text',
      filter_context: only_in_workflows,
      no_frozen_state: only_server_knows,
      fn() {
        return this.ret_ktype_null();
      },
    },
    not_equals: {
      description: ' is not ',
      section: 'Other Operators',
      ret_ktype: 'sys.bool',
      // Stored apps compare files under this type.
      arg_ktype: 'date',
      no_composer: true,
      fn: (value, arg) => value !== arg,
    },
  };
}

function saved_address(value: AuthorValue): string | null {
  if (typeof value !== 'string') return null;
  const url = value.replace('/../', '/');
  // A blob address is valid just inside the running app, so it counts as not saved and gives null.
  return is_file_cdn_url(url) || (is_url(url) && !url.startsWith('blob:')) ? url : null;
}
