import { plugin_marketplace } from './build_config';
import { MEBIBYTE } from './storage_units';

/** Stands between a plugin's id and the name of one of its types, calls or authenticators. */
export const PLUGIN_SEPARATOR = '-';

/** The head of a code function; captures its parameters. */
export const PLUGIN_FUNCTION_REGEX = /function\(([\w,\s?]*)\)/;

/** Begins the source names of compiled plugin code. */
export const PLUGIN_CODE_SRC_PREFIX = 'PLUGIN_';

/** Names to numbers and numbers to names. */
export const PluginVersionTag = {
  UpToDate: 0,
  Outdated: 1,
  NeedsUpdate: 2,
  Deprecated: 3,
  Broken: 4,
  0: 'UpToDate',
  1: 'Outdated',
  2: 'NeedsUpdate',
  3: 'Deprecated',
  4: 'Broken',
} as const;

export const BUILT_BY_TAG_TYPE = 'built_by';
export const TYPES_TAG_TYPE = 'types';
export const CATEGORIES_TAG_TYPE = 'categories';
export const PLATFORM_TAG_TYPE = 'platforms';

export const OFFICIAL_TAG_NAME = 'Official';
export const THIRD_PARTY_TAG_NAME = 'Third-party developers';
export const MOBILE_TAG_NAME = 'mobile';
export const WEB_TAG_NAME = 'web';
export const MOBILE_ELEMENT_TAG_NAME = 'mobile_element';
export const WEB_ELEMENT_TAG_NAME = 'web_element';
export const CLIENT_SIDE_MOBILE_ACTION_TAG_NAME = 'client_side_mobile_action';
export const CLIENT_SIDE_WEB_ACTION_TAG_NAME = 'client_side_web_action';
export const SERVER_SIDE_ACTION_TAG_NAME = 'server_side_action';

export const TYPES = {
  Action: 'action',
  Api: 'api',
  BackgroundServices: 'background services',
  Element: 'element',
  Event: 'event',
  LoginService: 'login service',
  Storage: 'storage',
};

export const PLATFORMS = { Web: WEB_TAG_NAME, Mobile: MOBILE_TAG_NAME };

export const CATEGORIES = {
  Analytics: 'analytics',
  ArtificialIntelligence: 'artificial intelligence (AI)',
  Blog: 'blog',
  Calendar: 'calendar',
  Chart: 'chart',
  Chat: 'chat',
  Compliance: 'compliance',
  Containers: 'containers',
  CustomerSupport: 'customer support',
  DataThings: 'data (things)',
  Ecommerce: 'ecommerce',
  Email: 'email',
  HealthAndFitness: 'health & fitness',
  Image: 'image',
  InputForms: 'input forms',
  Internationalization: 'internationalization',
  Location: 'location',
  Media: 'media',
  Mobile: 'mobile',
  News: 'news',
  Payment: 'payment',
  Pdf: 'PDF',
  Productivity: 'productivity',
  SmallBusiness: 'small business',
  SocialNetwork: 'social network',
  Technical: 'technical',
  Testing: 'testing',
  Video: 'video',
  VisualElements: 'visual elements',
  WebScraping: 'web scraping',
};

export const TAG_TYPE_TO_NAMES = {
  [BUILT_BY_TAG_TYPE]: [OFFICIAL_TAG_NAME, THIRD_PARTY_TAG_NAME],
  [PLATFORM_TAG_TYPE]: [WEB_TAG_NAME, MOBILE_TAG_NAME],
};

export const PLUGIN_TAGS = {
  [TYPES_TAG_TYPE]: TYPES,
  [CATEGORIES_TAG_TYPE]: CATEGORIES,
  ...TAG_TYPE_TO_NAMES,
};

export const KEYS_THAT_CONTAIN_IDS = ['actions', 'actions.fields', 'events', 'fields', 'states'];
export const ALLOWED_DEPENDENCIES = ['use_jquery', 'plugin_api_version', 'mobile_dep'];

/** Characters. */
export const MAX_FUNCTION_PAYLOAD_LENGTH = 6 * MEBIBYTE;
export const MAX_SIZE_FOR_PROCESSING = 1 * MEBIBYTE;

/** Creator names that say nothing about who made a plugin. */
export const NO_CREATOR_NAME = '(no name provided)';
export const LEGACY_NO_CREATOR_NAME = 'Kestro user';
export const KESTRO_TEAM_MEMBER_IDS = plugin_marketplace.team_member_ids;

/** Major versions of the script runtime that a plugin's server actions may ask for. */
export const ALLOWED_SERVER_RUNTIMES = [14, 22];

export const PLUGIN_DOCUMENTATION_TEMPLATE_LINK = plugin_marketplace.documentation_template;

/** Built-in plugins by id, each pinned at a version. */
export const HARDCODED_VERSIONS: Readonly<Record<string, number>> = Object.fromEntries(
  plugin_marketplace.builtin_plugins.map((id) => [id, 1]),
);

export const OBFUSCATOR_SEED = plugin_marketplace.obfuscator_seed;

/** Marks code that the obfuscator has treated. */
export const BREADCRUMB_HEXID = plugin_marketplace.obfuscation_mark;

/** Where a plugin's definition holds code to treat; "*" stands for every name. */
const code = { '*': { fn: true } };
export const OBFUSCATION_SCHEMA = {
  plugin_elements: { '*': { code, actions: { '*': { code: { fn: true } } } } },
  plugin_actions: { '*': { code } },
};
