export interface Bundle {
  is_edit_mode?: boolean;
  is_run?: boolean;
  is_debug_mode?: boolean;
  uses_modules?: boolean;
  is_plugin_edit_mode?: boolean;
  is_torlet_editor?: boolean;
}

/** The web bundles and their modes. The phone's bundle is none of them. */
export const BASE_BUNDLES: ReadonlyMap<string, Bundle> = new Map<string, Bundle>([
  ['edit', { is_edit_mode: true }],
  ['run', { is_run: true, uses_modules: false }],
  ['run_debug', { is_run: true, is_debug_mode: true, uses_modules: false }],
  ['run_lean', { is_run: true, uses_modules: true }],
  ['run_lean_debug', { is_run: true, is_debug_mode: true, uses_modules: true }],
  ['plugin', { is_edit_mode: true, is_plugin_edit_mode: true }],
  ['web_preview', { is_run: true, is_debug_mode: true, uses_modules: true }],
]);

export const BUNDLE_NAMES = [...BASE_BUNDLES.keys()];

export const DISTINCT_RV_BUNDLES = 4;

/** First labels of the hosts that serve the files of the platform's own app. */
export const VANTOR_APPNAME_FOR_FILE_CDN = 'vantor-files';
export const VANTOR_APPNAME_FOR_OWN_CDN = 'platform';
