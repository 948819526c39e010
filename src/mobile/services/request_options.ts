import { package_utm_data } from '@/client/analytics';
import client_config from '@/client_config';
import { format_iso_code_for_browser } from '@/languages';
import type { Location } from '@/locations';
import type { AjaxOptions } from '@/mobile/ajax';
import { fill_with_random } from '@/platform/random_bytes';
import { get_active_epoch } from '@/u/client_storage';
import { enable_new_autorun } from '@/u/shared/async/enable_new_autorun';
import {
  is_edit_mode,
  is_plugin_edit_mode,
  on_native_app,
  on_wrapped_web_app,
} from '@/u/shared/run_environment';
import type { ServerAddress } from './server_address';

/** Reads a reply that arrives piece by piece. */
export interface StreamClient {
  onProgress(event: ProgressEvent): void;
  /** Closes the stream and gives its result. */
  onEnd(): unknown;
}

interface RequestParts {
  address: ServerAddress;
  method: string;
  body?: string;
  fiber_id: string;
  stream_client?: StreamClient;
  /** Hears of each part of the reply. */
  on_progress?: () => void;
}

export function request_options(parts: RequestParts, location: Location): AjaxOptions {
  const { address, method, body, fiber_id, stream_client, on_progress } = parts;
  return {
    type: method,
    dataType: stream_client ? 'text' : 'json',
    processData: false,
    xhrFields: {
      ...((on_progress || stream_client) && {
        onprogress(event: ProgressEvent) {
          on_progress?.();
          stream_client?.onProgress(event);
        },
      }),
      ...(address.with_credentials && { withCredentials: true }),
    },
    headers: {
      ...(address.on_own_server && platform_headers(fiber_id, location)),
      ...(body && { 'cache-control': 'no-cache' }),
      ...(stream_client && { Accept: 'text/event-stream' }),
    },
    ...(body && { data: body, contentType: 'application/json' }),
  };
}

let page_load_id = globalThis.kestro_page_load_id;

/** By it the server knows a visitor who has no cookie yet, so nobody may guess it. */
export function name_of_run(): string {
  page_load_id ??= random_name();
  return page_load_id;
}

/** A visitor who has closed the app before he got a cookie is still the same. */
export function go_on_as(earlier_run: string): void {
  page_load_id = earlier_run;
}

function random_name(): string {
  const bytes = new Uint8Array(16);
  fill_with_random(bytes);
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

function platform_headers(fiber_id: string, location: Location): Record<string, string> {
  const epoch = get_active_epoch();
  // The app may not speak the first of the device's.
  const { application_language: language } = globalThis;
  const edited_app =
    (is_edit_mode() && location.get_query().id) || (is_plugin_edit_mode() && 'vantor');
  const headers = {
    'Accept-Language': language && format_iso_code_for_browser(language),
    'X-Kestro-Appname': edited_app || null,
    'X-Kestro-Temp-DB': globalThis.native_temp_db || null,
    'X-Kestro-Breaking-Revision': client_config.breaking_revision,
    'X-Kestro-R': encodeURI(location.base_url),
    'X-Kestro-PL': name_of_run(),
    'X-Kestro-newautorun': enable_new_autorun,
    'X-Kestro-Epoch-ID': epoch?.id,
    'X-Kestro-Epoch-Name': epoch?.name,
    'X-Kestro-Fiber-ID': fiber_id,
    'X-Kestro-UTM-Data': package_utm_data() || null,
    'X-Kestro-Client-Version': client_config.commit_sha,
    'X-Kestro-Client-Commit-Timestamp': client_config.commit_timestamp,
    'X-Kestro-Platform': on_native_app() ? 'mobile' : 'web',
  };
  return Object.fromEntries(
    Object.entries(headers).flatMap(([name, value]) =>
      value == null ? [] : [[name, String(value)]],
    ),
  );
}

/** What is sent with the request, if anything is. */
export function body_text(method: string, data: unknown, location: Location): string | undefined {
  if (method === 'get' || method === 'delete') return undefined;
  if (!on_wrapped_web_app()) return data === undefined ? '{}' : json(data);
  // A page opened from a file has no address by which the server could tell the app.
  return json(Object.assign(data ?? {}, { app_base_url: location.base_url }));
}

/** Fields that can't be written are left out; the others then travel as texts of their own. */
function json(data: unknown): string {
  const whole = attempt(data);
  if (whole !== undefined) return whole;
  const fields = Object.entries(data as object).map(([name, value]) => [name, attempt(value)]);
  return JSON.stringify(Object.fromEntries(fields));
}

function attempt(value: unknown): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    return undefined;
  }
}
