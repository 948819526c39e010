/** First path segment of each family of the app server's routes. */
export const API_ROUTE = 'api';
export const API_SERVICE_ROUTE = 'apiservice';
export const APP_EDITOR_ROUTE = 'appeditor';
export const BUG_ROUTE = 'bug';
export const DATA_ROUTE = 'elasticsearch';
export const FILEUPLOAD_ROUTE = 'fileupload';
export const PACKAGER_ROUTE = 'package';
export const PAGE_ROUTE = '';
export const PLUGIN_ROUTE = 'pluginserver';
export const STATIC_ROUTE = 'static';
export const TEST_CREATION_ROUTE = 'versioncontrol';
export const USER_ROUTE = 'user';
export const WORKFLOW_ROUTE = 'workflow';
export const ROBOTS_TXT = 'robots.txt';
export const DOMAIN_CTRL_VAL_ROUTE = '.well-known';

export const PAGE_TAG = 'page';
export const SEO_TAG = 'seo';
export const UNKNOWN_TAG = 'unknown';

/** Characters. */
export const MAX_REQUEST_BODY_LENGTH = 50000;

export const SEO_REGEX_ROUTE = /^(?:robots\.txt|sitemap(?:-.*)?\.xml)$/;
export const SITEMAP_REGEX = /^sitemap(?:-.*)?\.xml$/;
export const SITEMAP_EXPRESS_PATH_REGEX = /^\/sitemap(?:-.*)?\.xml$/;
export const DOMAIN_CONTROL_VALIDATION_REGEX_ROUTE =
  /^\/?\.well-known\/(?:pki-validation|cf-custom-hostname-challenge|acme-challenge)\//;

export { MAIN_TEST_HOST, TEST_TEST_HOST } from './test_hosts';

/** A page of one of these names would hide a route of the server. */
export const ILLEGAL_PAGE_NAMES: readonly RegExp[] = [
  /^api$/,
  /^apiservice$/,
  /^appeditor$/,
  /^bug$/,
  /^elasticsearch$/,
  /^\.well-known$/,
  /^fileupload$/,
  /^package$/,
  /^$/,
  /^pluginserver$/,
  /^static$/,
  /^versioncontrol$/,
  /^user$/,
  /^workflow$/,
  /^version-/,
];
