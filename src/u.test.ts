/*
 * Guards the names by which code that can't import the shared helpers reaches them. The names
 * stand in one long text that is split at white space, and each is looked up in the module's
 * namespace. Loading that module also sets the global `u`, which must offer the same names. Two
 * more tests try members whose outcome is easily broken unnoticed: Base64 beyond plain Latin
 * letters, and the key that tells of a loaded page. Imports run in their written order, so the
 * prelude has run before the helpers load.
 */
import '@/mobile/prelude';
import { expect, test } from 'vitest';
import * as u from './u';

/** Stored plugins reach these by name. */
const members = `
  on_client on_server on_worker on_native_app on_wrapped_web_app is_edit_mode is_debug_mode
  is_plugin_edit_mode is_torlet edit_mode_only no_runmode running_app_test running_server
  running_test set_running_app_tests set_running_server set_running_tests
  UnexpectedError OwnerError UserError NotReadyError OfflineError ExpectedError Unauthorized
  UnauthorizedEmployee DeprecatedVersionError ensure_kestro_error from_json_client error_append
  capture_stack errors
  all_keys compare deep_copy deep_freeze extend extract_from_object flatten
  get_sorted_object_by_values has_a_key has_unique_string is_empty is_json is_record json_deep_copy
  json_parse json_stringify make_new map_values not_empty remove_circular_references smush
  sort_data_fields sort_obj stableSort stableSortLanguages stripFalsy to_object walk
  array_remove array_replace groupBy isArrayLike join_into_human_readable_list partition range
  range_right shuffle_array sort_array unique zip LinkedList TimeoutLinkedList
  DEFAULT_PRECISION dec_to_string num_equals round_all searchNextIncrementalNumber
  to_num FirstLetterCapitalize toTitleCase starts_with is_email is_url encode_key decode_key
  fixedEncodeURIComponent safe_contains remove_invalid_from_num add_thousand_sep
  csv_to_downloadable_file firebase_illegal
  add_finish_cb_to_vimeo get_domain_components
  UUID contains_uuid_regexp is_UUID LUID short_uid MAX_SHORT_UID Random UUID_SEED get_random_seed
  get_uuid_seed count start_count stop_count
  HexToNumber NumberToHex RGBA_to_ARGB RGBA_to_RGB RGBToHex decimal_to_percent
  generate_css_gradient_color hexToRGB hex_to_rgb is_hex lighten_color lighten_rgb_color
  percent_to_decimal rgb_color_to_rgb_string rgb_to_hex rgba_to_array
  KeyBase Key FakeKey KeyList TransientKeyList Switch MakeKey MakeKeyList MakeSwitch WaitFor
  ensure_ready throw_not_ready run_without_catching_not_ready PromiseClass Promise SyncWait
  promise_array retry retry_on_match timeout_promise timeout_warning
  Autorun updateSources autorun autorun_once autorun_return autorun_top autorun_warn autotop
  mock_auto_run singleton scheduled_key Watcher AlwaysErrorWatcher FakeWatcher Box BoxClass run_once
  no_outstanding_run_once wait_for_attached wait_for_element wait_for_updates wait_for_visible
  autorun_cache flushing_caches no_fiber_notifier notification_capturer publish_fiber_notification
  with_fiber_notifier with_flush_caches
  Dependency DependencyClass register_dependency unlinkSub
  local_storage_put local_storage_get local_storage_put_object local_storage_is_available
  local_data_store local_data_retrieve get_all_keys session_storage cookies_enabled createCookie
  readCookie eraseCookie get_all_cookies rebuild_cookies events get_active_epoch set_active_epoch
  approve_global_clipboard clipboard_script copy_on_click handle_clipboard_message
  initialize_global_clipboard
  digest incremental_digest
  incremental_for_each incremental_for_each_2 incremental_json_deep_copy incremental_json_length
  incremental_json_parse incremental_json_stringify incremental_map json_to_csv optional_pause_tick
  with_pause_tick
  all_page_errors
  mk_date format_date to_zoned_date require_date_library timestamp date_math format_date_interval
  print_date_interval
  escape has_bbcode page_loaded_key is_on_mobile_or_tablet base64 base64decode require`
  .trim()
  .split(/\s+/);

test('every shared helper has its name, and the server’s are absent', () => {
  // Filtering for what is missing makes a failure show the lost names themselves. The check goes
  // one way: a new helper that isn't in the list passes, while renaming or removing a listed one
  // fails.
  expect(members.filter((name) => !(name in u))).toEqual([]);
  // The global holds the namespace of the inner index, while the import here goes through a module
  // that exports it again. Equal lists show that nothing gets lost or added on the way.
  expect(Object.keys(globalThis.u)).toEqual(Object.keys(u));
  // The same filter the other way round: a name that slipped in would be listed in the failure.
  expect(['ClientError', 'NotFound', 'Redirect', 'server_errors'].filter((n) => n in u)).toEqual(
    [],
  );
});

test('Base64 is that of the UTF-8 bytes', () => {
  // The three characters take 2, 3 and 4 bytes in UTF-8, so 9 bytes make 12 letters. Node's own
  // Buffer serves as the independent measure; the browser's btoa would throw on such a text.
  expect(u.base64('é€😀')).toBe(Buffer.from('é€😀').toString('base64'));
  // The way back must join the bytes into characters again, not give one character for each byte.
  expect(u.base64decode(u.base64('é€😀'))).toBe('é€😀');
});

test('a phone has no page to wait for', () => {
  // No test here turns the key or fires a page event, so it has to be turned by loading alone.
  // Otherwise, code that waits for it would stay waiting.
  expect(u.page_loaded_key.is_turned()).toBe(true);
});
