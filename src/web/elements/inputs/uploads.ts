import $ from 'jquery';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { ERROR_SOURCES } from '@/constants/workflow';
import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import { is_bound } from '@/core/core_elements/shared/inputs/starting_content';
import { process_upload_security } from '@/core/core_elements/shared/pictureinputs';
import { tell_uncaught_error } from '@/core/core_events/uncaught_errors';
import { make_presigned_uploader } from '@/core/presigned_uploader';
import type { GetAdditionalData, SizeLimit } from '@/core/uploads';
import { MakeImageUploader } from '@/core/widgets';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { begin_upload, end_upload, forget_upload } from '@/lang/workflow/uploads_underway';
import { or_throw } from '@/lib';
import { run_once } from '@/u/shared/async/autorun';
import { ensure_kestro_error, OfflineError, UserError } from '@/u/shared/errors';
import { name_fields, register_focus } from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { WebWorkflowEngine } from '@/web/WebWorkflowEngine';
import './uploads.css';

/*
 * What the uploaders of files and of pictures share: a file is chosen, stored, and its address is the
 * value.
 */

/** Seconds that the file's owner may take to load. */
const TIMEOUT = 30;

interface Uploader {
  /** What the browser's dialog offers. */
  accept?: string;
  max_file_size_fn?: SizeLimit;
  limit_size?: boolean;
  show: (address: string) => void;
  /** The element has a state for how much is stored. */
  has_progress?: boolean;
  /** The parts of the element that take the cursor. */
  parts: JQuery;
}

interface RunningUploader {
  input: JQuery<HTMLInputElement>;
  /** Ends a running upload, where the storage allows that. */
  cancel(): void;
}

export function run_uploader(instance: WebElementInstance, uploader: Uploader): RunningUploader {
  const canvas = instance.drawn_node as JQuery;
  const input = $<HTMLInputElement>('<input type="file" class="file-input-field">');
  if (uploader.accept) input.attr('accept', uploader.accept);
  canvas.addClass(CLICKABLE_ELEMENT).append(input);
  const field = input[0] as HTMLInputElement;
  const note_progress = (fraction: number) => {
    if (uploader.has_progress) instance.state('upload_percent', to_percent(fraction));
  };
  const end = (fraction: number) => {
    instance.state('loading', false);
    note_progress(fraction);
  };
  // Browsers tell of another file only, and who tries again after a failure takes the same.
  field.addEventListener('click', () => {
    field.value = '';
    forget_upload(instance);
  });
  instance.on_message('reset_input', () => forget_upload(instance));
  const send_again = () => void field.dispatchEvent(new Event('change'));
  let size: number | null = null;
  field.addEventListener('change', () => {
    const file = field.files?.[0];
    if (!file) return;
    size = file.size;
    const { ended } = begin_upload(instance);
    if (is_bound(instance)) (or_throw().workflow as WebWorkflowEngine).hold_page(ended);
  });

  const upload = {
    input: field,
    get_additional_data: security_of(instance),
    max_file_size_fn: uploader.max_file_size_fn,
    cb_start() {
      instance.state('loading', true);
      note_progress(0);
    },
    /** Without an address nothing was stored, and the value stays what it was. */
    cb_success(address?: string | null) {
      if (address) instance.state('file_size', size);
      end(address ? 1 : 0);
      const tell = () => {
        if (!address) return;
        uploader.show(address);
        instance.message('user_submit', address);
      };
      end_upload(instance, !!address, { tell });
      // The same file can be chosen again.
      field.value = '';
    },
    cb_fail(error?: unknown) {
      if (error) tell_uncaught_error(error, ERROR_SOURCES.ELEMENT);
      end(0);
      end_upload(instance, false, may_pass(error) ? { send_again } : {});
    },
  };
  const service = instance.get_static_property('service') || 'kestro';
  const takes_whole = service === 'kestro' && !uploader.limit_size;
  if (!takes_whole) MakeImageUploader({ ...upload, limit_size: uploader.limit_size });
  const abort = takes_whole
    ? make_presigned_uploader({ ...upload, instance, cb_progress: note_progress })
    : () => {};

  if (!instance.element.is_responsive_v1()) {
    register_tab_index_listener(instance, (index) => input.attr('tabindex', index));
  }
  on_property_change(instance, 'disabled', (is_disabled) => {
    field.disabled = !!is_disabled;
    uploader.parts.add(input).css('cursor', is_disabled ? 'default' : 'pointer');
  });
  name_fields(instance, input);
  register_focus(instance, input);
  instance.on_message('set_focus', () => field.focus());
  return {
    input,
    cancel() {
      abort();
      end(0);
      end_upload(instance, false);
      forget_upload(instance);
      field.value = '';
    },
  };
}

/** A refusal is told again and again, a bad connection gets better. */
function may_pass(thrown: unknown): boolean {
  const error = ensure_kestro_error(thrown);
  const { statusCode: status } = error.args;
  return error instanceof OfflineError || status === 0 || Number(status) >= 500;
}

/** With two decimals. */
const to_percent = (fraction: number): number => Math.min(100, Math.round(fraction * 10_000) / 100);

/** A private file that belongs to nothing could be read by anybody, or by nobody. */
const security_of =
  (instance: WebElementInstance): GetAdditionalData =>
  (callback) =>
    run_once(
      TIMEOUT,
      () => process_upload_security(instance),
      (error, security) => {
        const has_owner = security?.public || security?.attach_to;
        callback(error ?? (has_owner ? null : new UserError('PRIVATE_FILE')), security);
      },
    );
