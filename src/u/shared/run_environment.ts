/*
 * Answers where the code runs and what its bundle allows, and throws where editor code is loaded
 * outside the editor. Window, worker and bundle are settled once, when the module is evaluated, so
 * their globals must be set before the first import; the three running flags start false and
 * change through their setters.
 */
import { BASE_BUNDLES, type Bundle } from '@/constants/bundles';
import { UnexpectedError } from './errors';

const scope = globalThis as {
  window?: unknown;
  postMessage?: unknown;
  document?: { location?: { href?: string } };
};

const has_window = scope.window !== undefined;
/**
 * A window wins: postMessage counts as the sign of a worker only where there is no window.
 */
const in_worker = !has_window && typeof scope.postMessage === 'function';
const in_wrapped_web_app = !!scope.document?.location?.href?.includes('file://');
/**
 * An unknown or missing name gives an empty bundle, so each bundle flag reads false.
 */
const bundle: Bundle = BASE_BUNDLES.get(globalThis.kestro_bundle_name ?? '') ?? {};

let tests_run = false;
let app_tests_run = false;
let server_runs = false;

export const on_client = () => has_window && !in_worker;
export const on_server = () => !has_window && !in_worker;
export const on_worker = () => in_worker;
/** Read at each call, since the prelude sets the flag. */
export const on_native_app = () => !!globalThis.isNativeRuntime;
export const on_wrapped_web_app = () => in_wrapped_web_app;

export const is_edit_mode = () => !!bundle.is_edit_mode;
export const is_debug_mode = () => !!bundle.is_debug_mode;
export const is_plugin_edit_mode = () => !!bundle.is_plugin_edit_mode;
export const is_torlet = () => !!bundle.is_torlet_editor;

export const running_test = () => tests_run;
export const running_app_test = () => app_tests_run;
export const running_server = () => server_runs;

export function set_running_tests(value: boolean): void {
  tests_run = value;
}
export function set_running_app_tests(value: boolean): void {
  app_tests_run = value;
}
export function set_running_server(value: boolean): void {
  server_runs = value;
}

/** The first line of a module that only the editor may load. */
export function edit_mode_only(allow_server = false): void {
  // With allow_server a worker passes too, since it is not a client.
  if (!(tests_run || is_edit_mode() || is_debug_mode() || (allow_server && !on_client()))) refuse();
}

export function no_runmode(): void {
  edit_mode_only(true);
}

function refuse(): never {
  throw new UnexpectedError(
    'Oops, looks like we are in run-mode or server-mode, but have required edit-mode code.  Look at the stack trace to see who is requiring this...',
  );
}
