/**
 * Holds the fixed prefixes, captions, limits and messages of version control; the one function
 * merely packs three texts into a kind of history entry. Because stored annotations begin with the
 * prefixes, changing one would leave older entries unmatched. A prefix has to be tested at the
 * start of the text: 'hotfix_deploy:' also contains 'deploy:'. Nor does a colon end each of them,
 * as 'merge_restore' and 'App import rewind' show.
 */
const annotation = (prefix: string, caption: string, icon: string) => ({
  annotation_prefix: prefix,
  annotation_caption: caption,
  annotation_icon: icon,
});

/** The kinds of entries in a version's history. Stored annotations begin with these prefixes. */
export const ANNOTATION_DATA = {
  merge: annotation('sync:', 'Merge', 'fa-refresh'),
  merge_finished: annotation('finalize_merge:', 'Completed a merge', 'fa-floppy-o'),
  merge_undo: annotation('merge_restore', 'Restored a merge', 'fa-history'),
  deploy: annotation('deploy:', 'Deploy', 'fa-arrow-circle-up'),
  mobile_ota: annotation('mobile_ota:', 'Mobile App OTA', 'fa-arrow-circle-up'),
  mobile_build: annotation('mobile_build:', 'Mobile App Build', 'fa-arrow-circle-up'),
  hotfix_deploy: annotation('hotfix_deploy:', 'Hotfix deploy', 'fa-medkit'),
  custom_savepoint: annotation('commit:', 'Custom savepoint', 'fa-floppy-o'),
  restore: annotation('restore:', 'Restore', 'fa-history'),
  branch_import: annotation('App import rewind', 'Imported a version', 'fa-arrow-circle-down'),
  copy_live: annotation('copy_live:', 'Reset to Live', 'fa-files-o'),
  branch_created: annotation('branch_created:', 'Branch created', 'fa-code-fork'),
};

/**
 * Equals 20 years of 365 days: 20 * 365 = 7300.
 */
export const MAX_RETENTION_WINDOW_DAYS = 7300;

/** From which level on a writer of the definition knows what. */
export const VERSION_CONTROL_API_VERSIONS = {
  redesign: 4,
  changelog_write: 5,
  changelog_merge_write: 6,
  changelog_read_write: 7,
};

/** What the author reads, by the server's error. */
export const DEPLOY_ERROR_MESSAGE = {
  'conflicts in versions': 'Please resolve the conflicts in the version you are deploying.',
  'behind live': 'Please make sure that the version you are deploying is not behind live.',
};

export const historyTabNames = { custom: 'Custom Date and Time', savepoint: 'Savepoints' };
export const BLOCKED_FOR_HOTFIX_MESSAGE = 'Blocked until hotfix is resolved';
export const ONE_HOTFIX_ONLY_MESSAGE = 'You can only create one hotfix at a time';
/**
 * The icon can't be built from the key: development_branch has 'icon fork'.
 */
export const VERSION_SIDEPANEL_BUTTON_ICONS = {
  live: 'icon live',
  hotfix: 'icon hotfix',
  development_branch: 'icon fork',
};
export const KESTRO_AUTHOR_CAPTION = 'Kestro team';
/**
 * Only the position tells the steps apart in order, so inserting one shifts the index of those
 * after it.
 */
export const MERGE_STEPS = ['Select branch', 'Review changes', 'Resolve conflicts', 'Complete'];
