import { Lib } from '@/lib';
import { VC_CHANGELOG } from './feature_flags';
import { MEBIBYTE } from './storage_units';
import { MAIN_RUNMODE_TESTS_APPNAME } from './test_apps';

export interface Experiment {
  display: string;
  /** Help text of the editor. */
  description: string;
  /** Milliseconds since 1970. */
  launch_date: number;
  /** Milliseconds since 1970. */
  modification_date: number;
  alters_app_json: boolean;
}

export interface DeprecatedExperiment extends Experiment {
  /** The runtime version from which the flag reads as off. */
  deprecation_rv: number;
  has_been_previously_used?: boolean;
  /** Apps for which the flag keeps working. */
  test_app_exceptions?: readonly string[];
}

/** Followed by a flag's name, the public setting that turns the flag on. */
export const FEATURE_FLAGS_PATH = 'feature_flags.';

/** Flags that an app's owner can turn on today. */
export const PUBLIC_ACTIVE_EXPERIMENTS: Record<string, Experiment> = {
  reference_snippet: {
    display: 'Show snippets of the reference on hover',
    description:
      'Hover over a feature in the editor to see the beginning of its entry in the manual.',
    launch_date: 1650973876351,
    modification_date: 1650973876351,
    alters_app_json: false,
  },
  ...(globalThis.kestro_changelog_release && {
    [VC_CHANGELOG]: {
      display: 'Changelog in Version Control',
      description:
        "Shows all changes of your app's branches by time, in the version-control panel.",
      launch_date: 1737046800000,
      modification_date: 1737046800000,
      alters_app_json: false,
    },
  }),
};

export const LEGACY_EXPERIMENTS = [
  'deferred_drawing',
  'tz_info_in_date_input',
  'react_upgrade',
  'reorg_component_selection',
  'defer_element_instances',
  'defer_edit_mode',
];

/** Nothing may ask for these any more. */
export const REMOVED_FEATURE_FLAGS = ['composer_revamp', 'composer_revamp_all'];

export const DEPRECATED_EXPERIMENTS: Record<string, DeprecatedExperiment> = {
  timezone_improvements: {
    display: 'Overriding timezones more broadly (deprecated)',
    description:
      'Choose a time zone that overrides the default for any page, any backend workflow and the rounding of dates.',
    launch_date: 1657566861888,
    modification_date: 1657566861888,
    alters_app_json: false,
    deprecation_rv: 20,
    has_been_previously_used: false,
    test_app_exceptions: [MAIN_RUNMODE_TESTS_APPNAME],
  },
  react_upgrade: {
    display: 'New, more performant elements rendering (deprecated)',
    description:
      'Works out properties on the server and ships a static style sheet. For new responsive pages only.',
    launch_date: 1659456830513,
    modification_date: 1659456830513,
    alters_app_json: false,
    deprecation_rv: 21,
  },
};

/** The largest file that the web's picture inputs take. */
export const MAX_FILE_COMPOSER_SIZE_MB = 50;
export const MAX_FILE_COMPOSER_SIZE = MAX_FILE_COMPOSER_SIZE_MB * MEBIBYTE;

/** Where the editor shows its dialogs. */
export const GLOBAL_DIALOG_TARGET_ID = 'global-dialog-target';

/** Whether the running app's address asks for it: "?name=true". */
export function checkUrlFlag(name: string): boolean {
  return Lib()?.location.get_query()[name] === 'true';
}
