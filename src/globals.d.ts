import type { AppQuery } from './lang/appquery';
import type { LanguageRecord, Translations } from './languages';
import type * as module_registry from './shared/safe_require';

/** Values that the runtime, its host or the page publish in the global scope. */
declare global {
  /** The store of the device, behind one function. */
  var local_storage_fallback: (
    operation: 'set' | 'get' | 'remove' | 'allKeys',
    key?: string,
    value?: string,
  ) => unknown;
  var input_mask_formatter: {
    format(text: string, mask: object): string;
    isValid(text: string, mask: object): boolean;
  };
  /** Id of the signed-in user, as the server last reported it. */
  var kestro_session_uid: string | undefined;
  /** Milliseconds by which the server's clock is ahead; 0 until the server tells. */
  var server_time_offset: number;
  /** The runtime version that the app was made for. */
  var kestro_version: number | undefined;
  /** Addresses of the app's font files by font key. */
  var app_fonts: Record<string, string> | undefined;
  /** Definitions of the installed plugins by plugin id, each as a record or as its JSON text. */
  var plugins: Record<string, unknown> | undefined;
  /** With which web views answer when they are asked who is there. */
  var kestro_webview_credentials: unknown;
  /** Safe mode: the app runs without the plugins that others have written. */
  var kestro_no_third_party_plugin: boolean | undefined;
  /** What an app's own code adds to the packages of its plugins. */
  var plugin_context: Record<string, unknown> | undefined;
  /** Present where a web page shows the running app as a preview. */
  var native_web_preview: { hideSplashScreen(): void } | undefined;
  /** The temporary database that a test app runs on. */
  var native_temp_db: string | undefined;
  /** Names the run of the app. A host that sets it makes it of random bytes: the server knows visitors by it. */
  var kestro_page_load_id: string | undefined;
  /** The page that a web page shows, whatever its address says. */
  var kestro_page_name: string | undefined;
  /** When a web page was first drawn, in milliseconds since the epoch. */
  var render_end_timestamp: number | undefined;
  /** What a web page that was rendered ahead knows of its elements. */
  var _kestro_watcher_cache: unknown;
  /** Of a web page: what is known of how it was loaded. */
  var _kestro_page_load_data: { navigated?: boolean } | undefined;
  /**
   * Shows another page of the app in the same document. False when that can't be done there. The
   * callback runs before the page is drawn, which then reads the new address.
   */
  var switch_page: ((name: string, on_switched: () => void) => boolean) | undefined;
  /** Set by a web page whose texts wait for their own fonts only. */
  var wait_for_individual_fonts: boolean | undefined;
  /** Present in a page that an app shows in a web view. */
  var ReactNativeWebView: { postMessage(message: string): void } | undefined;

  /** The runtime's texts, by language, section and key. */
  var translation_data: Record<string, Translations> | undefined;
  /** What is known of the languages that the app can speak. */
  var language_data: Record<string, LanguageRecord> | undefined;
  /** The key of the language in which the app speaks to this user. */
  var application_language: string | undefined;

  /** Modules that a page or the host adds, by short name. */
  var optional_modules: Record<string, unknown> | undefined;
  /** For plugin code: the runtime's own modules by source path. */
  var safe_require: Pick<typeof module_registry, 'safe_register' | 'safe_require'>;

  /** The running app's definition, for code that is loaded while the app runs. */
  var appquery: AppQuery | undefined;
  /** Set by the prelude: this is the phone's runtime, whatever else the scope offers. */
  var isNativeRuntime: boolean | undefined;
  /** Set by a web page that loads one of the web bundles. */
  var kestro_bundle_name: string | undefined;
  /** Set by an editor's page that offers the changelog of branches. */
  var kestro_changelog_release: boolean | undefined;
  /** Set by the editor's page for people who work on the platform. */
  var is_team: boolean | undefined;
  /** Set by the editor's page. */
  var current_user_is_admin: boolean | undefined;
  /** Set by a web page that runs on the current generation of the reactive core. */
  var kestro_new_reactivity: boolean | undefined;
  /** Late imports of a built web page go through it. */
  var kestro_import: typeof import('./web/late_import').late_import | undefined;
  /** Browser tests only: what the stand-ins of `platform/` do, by the name of the operation. */
  var device_answers: Record<string, (...args: never[]) => unknown> | undefined;
  /** Indexes over the app that its server made: by the JSON text of function name and arguments. */
  var kestro_run_derived: Record<string, unknown> | undefined;
  /** The app's data, for the console and for code that is compiled while the app runs. */
  var client_db: typeof import('./db/client_db_new');
  /** The accessor of the running app's services. */
  var Lib: typeof import('./lib').Lib;
  /** A tool for the console of a web page: signs in as another user. */
  var authenticate_as: (user_id: string) => void;
}
