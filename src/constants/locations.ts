export const LIVE_VERSION = 'live';
export const TEST_VERSION = 'test';
export const PENDING_TEMPLATE_VERSION = 'pending_template';
export const PUBLISHED_TEMPLATE_VERSION = 'published_template';
export const TEMPLATE_VERSIONS = [PENDING_TEMPLATE_VERSION, PUBLISHED_TEMPLATE_VERSION];
export const OKAY_VERSIONS = [LIVE_VERSION, TEST_VERSION];

/** Begins the segment of an address that names a version. */
export const VERSION_PATH_PREFIX = 'version-';

export const LIVE_ENVIRONMENT_DISPLAY = 'Live';
export const DEVELOPMENT_ENVIRONMENT_DISPLAY = 'Development';
export const ENVIRONMENTS = [LIVE_ENVIRONMENT_DISPLAY, DEVELOPMENT_ENVIRONMENT_DISPLAY];

/** No branch may take one of these names, in whatever case. */
export const RESERVED_VERSION_NAMES = [
  LIVE_VERSION,
  TEST_VERSION,
  DEVELOPMENT_ENVIRONMENT_DISPLAY,
  LIVE_ENVIRONMENT_DISPLAY,
].map((name) => name.toLowerCase());

export const LIVE_VERSION_DISPLAY = 'Live';
export const TEST_VERSION_DISPLAY = 'Main';
export const HOTFIX_VERSION_DISPLAY = 'hotfix';
export const VERSIONS_DISPLAY = { test: TEST_VERSION_DISPLAY, live: LIVE_VERSION_DISPLAY };

export const DEFAULT_TEST_DESCRIPTION = 'Default branch that is used to deploy to Live.';
export const DEFAULT_LIVE_DESCRIPTION = 'This site is currently deployed.';
/** "#BRANCHNAME" stands for the name of the branch. */
export const DEFAULT_CUSTOM_BRANCH_DESCRIPTION =
  'Merge changes from #BRANCHNAME into Main for deployment.';
export const DEFAULT_HOTFIX_DESCRIPTION =
  'Use this branch to make urgent bug fixes or time-sensitive changes.';

/** Topic of the realtime notifier on which a new breaking revision is announced. */
export const BREAKING_REVISION_TOPIC = 'breaking_revision';
