import type { Translations } from '@/languages';
import { run_code } from './run_code';

/** What ships with an app, is stored on the device, or comes over the air: one shape for all. */
export interface AppData {
  /** The app's definition. */
  appjson: { _id: string; app_version: string; appname?: string; [member: string]: unknown };
  base_url: string;
  /** The runtime's texts by language and region, as in "en_us". */
  translation_data?: Record<string, Translations>;
  /** Addresses of font files by font key. */
  app_fonts?: Record<string, string>;
  /** Definitions of plugins by plugin id, each as a record or as its JSON text. */
  plugins?: Record<string, unknown>;
  optional_code?: string;
  /** For web views that ask who is there. */
  credentials?: unknown;
  kestro_version?: number;
  kestro_run_derived?: Record<string, unknown>;
}

/** Tells which of two app data is newer. */
export interface Metadata {
  /** Milliseconds, also as text. */
  timestamp: number | string;
  [field: string]: unknown;
}

/** Makes app data current: most of it is read from the global scope. */
export function setWindowValues(data: AppData): void {
  globalThis.kestro_version = data.kestro_version;
  globalThis.kestro_run_derived = data.kestro_run_derived;
  globalThis.app_fonts = data.app_fonts;
  globalThis.plugins = data.plugins ?? {};
  globalThis.translation_data = data.translation_data;
  if (data.optional_code) run_code(data.optional_code, 'optional_code.js');
  globalThis.kestro_webview_credentials = data.credentials;
}
