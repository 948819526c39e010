/*
 * Where the editor's Settings tab keeps each setting of an app. The app model loads this table with
 * its names; on the phone nothing reads it.
 */

import { VANTOR_HOSTNAME } from './domain';

export const SOCIAL_MEDIA_OPEN_GRAPH_SECTION_NAME = 'facebook';
export const API_SECTION_NAME = 'api';
export const DISCOURSE_SECTION_NAME = 'discourse';
export const SEO_SETTINGS_SECTION_NAME = 'seo_settings';
export const CUSTOM_HEADER_SECTION_NAME = 'custom_header';
export const REDIRECTIONS_SECTION_NAME = '301_redirections';
export const HOSTED_FILES_SECTION_NAME = 'hosted_files';
export const DOMAIN_SECTION_NAME = 'domain';
export const PW_PROTECTION_SECTION_NAME = 'password_protection';
export const TWOFA_SECTION_NAME = 'two_factor_authentication';
export const CUSTOM_FAVICON_SECTION_NAME = 'custom_favicon';
export const EXPORT_APP_SECTION_NAME = 'export_app_json';
export const INVITE_SECTION_NAME = 'invite_collaborator';
export const SUB_APPS_SECTION_NAME = 'sub_apps';
export const MULTIPLE_CLUSTERS_SECTION_NAME = 'multiple_clusters';

interface Setting {
  default_value?: string | boolean;
  /** Kept on the server. */
  is_private?: boolean;
}
interface Section {
  settings: Record<string, Setting>;
}

const platform = `https://${VANTOR_HOSTNAME}`;

const off: Setting = { default_value: false };
const on: Setting = { default_value: true };

export const SECTION_ID_TO_SECTION_DATA: Record<string, Section> = {
  [SOCIAL_MEDIA_OPEN_GRAPH_SECTION_NAME]: {
    settings: {
      facebook_meta_tag_title: { default_value: 'Kestro' },
      facebook_meta_tag_site_name: { default_value: 'Kestro' },
      facebook_meta_tag_description: { default_value: 'Build apps without code' },
      facebook_meta_tag_image: { default_value: `${platform}/link-preview.png` },
    },
  },
  [API_SECTION_NAME]: {
    settings: { exposes_wf_api: off, exposes_get_api: off, hide_swagger_api: off },
  },
  [DISCOURSE_SECTION_NAME]: {
    settings: {
      'discourse.base_url': {},
      discourse_sso_key: { is_private: true },
      'discourse.suppress_welcome_message': off,
      'discourse.require_activation': on,
      'discourse.avatar_url': {},
    },
  },
  [PW_PROTECTION_SECTION_NAME]: {
    settings: {
      username: { is_private: true },
      password: { is_private: true },
      pw_protection_dev_only: off,
      pw_protection: off,
    },
  },
  [TWOFA_SECTION_NAME]: { settings: { twofa_auth: off, twofa_name: {}, check_2fa_page: {} } },
  [EXPORT_APP_SECTION_NAME]: { settings: { export_json: {}, import_json: {} } },
  [SEO_SETTINGS_SECTION_NAME]: {
    settings: {
      expose_text_tags: on,
      enable_canonical_url: off,
      customize_robots_txt: off,
      generate_sitemap: off,
      custom_header_meta_tag_content: {},
      custom_header_meta_tag_body_content: {},
    },
  },
  [REDIRECTIONS_SECTION_NAME]: { settings: { '301_redirects': {} } },
  [HOSTED_FILES_SECTION_NAME]: { settings: { hosted_files: {} } },
  [CUSTOM_FAVICON_SECTION_NAME]: { settings: {} },
  [DOMAIN_SECTION_NAME]: { settings: {} },
  [INVITE_SECTION_NAME]: { settings: {} },
  [SUB_APPS_SECTION_NAME]: { settings: {} },
  [MULTIPLE_CLUSTERS_SECTION_NAME]: { settings: {} },
};

/** With these the app has no icon of its own. */
export const FAVICON_DEFAULT_VALUES: readonly string[] = ['', `${platform}/favicon.ico`];

export const STYLE_SETTINGS: readonly string[] = [
  'settings.client_safe.font_tokens_user',
  'settings.client_safe.font_tokens',
  'settings.client_safe.color_tokens',
  'settings.client_safe.color_tokens_user',
];

/** The page element that holds each sub-tab. */
export const SUBTAB_CONTAINERS = {
  General: '.inner-general',
  Domain: '.domain-name-panel.domain-name-setting-panel',
  Language: '.tab-panel.language',
  Metatags: '.metatags-inner',
  API: '.inner-api',
  'Sub apps': '.sub-apps-inner',
  KestroVersion: '.inner-general',
  Mobile: '.inner-general',
} as const;

/** The place of settings that the tab doesn't show. */
export const UNROUTABLE_SETTING = Symbol('unroutable settings');

type Place = keyof typeof SUBTAB_CONTAINERS | `.${string}` | typeof UNROUTABLE_SETTING;

const settings_by_place: Array<[place: Place, paths: string[]]> = [
  [
    UNROUTABLE_SETTING,
    [
      'client_safe.responsive_breakpoints',
      'client_safe.comments_viewers',
      'client_safe.page_folders',
      'client_safe.built_in_mobile_views',
      'client_safe.built_in_mobile_reusables',
      'client_safe.first_times',
      'client_safe.project',
      'client_safe.project.mobile_app_editor',
      'client_safe.project.web_app_editor',
      'client_safe.initial_mobile_view',
    ],
  ],
  [
    'General',
    [
      'client_safe.app_rights',
      'client_safe.pw_protection',
      'secure.username',
      'secure.password',
      'client_safe.pw_protection_dev_only',
      'client_safe.have_pw_policy',
      'client_safe.pw_length',
      'client_safe.pw_require_number',
      'client_safe.pw_require_capital_letter',
      'client_safe.pw_require_special_char',
      'client_safe.temp_pw_page_redirect',
      'client_safe.twofa_auth',
      'client_safe.twofa_name',
      'client_safe.check_2fa_page',
      'client_safe.allow_iframe',
      'client_safe.cookie_opt_in',
      'client_safe.is_deprecated_fileupload_disabled',
      'client_safe.favicon',
      'client_safe.status_bar_color',
      'client_safe.spinner_color',
      'client_safe.remove_kestro_console',
      'client_safe.general_keys',
      'secure.use_algolia_integration',
      'client_safe.general_keys.algolia_application_id',
      'client_safe.general_keys.algolia_search_key',
      'secure.general_keys.algolia_admin_key',
      'secure.algolia_search.prevent_row_clipping',
      'client_safe.os_meta_tag_hide_safari_ui',
      'client_safe.ios_meta_tag_prevent_zoom',
      'client_safe.ios_meta_tag_hide_safari_ui',
      'client_safe.ios_meta_tag_icon',
      'client_safe.ios_meta_tag_startup_image_iphone5',
      'client_safe.ios_meta_tag_startup_image_ipad_portrait',
      'client_safe.ios_meta_tag_startup_image_ipad_landscape',
      'secure.algolia_search',
      'secure.general_keys',
      'client_safe.default_page_title',
      'client_safe.fonts',
      'client_safe.advanced_features',
      'client_safe.advanced_features.timezone_controls_date_time_inputs',
      'client_safe.advanced_features.timezone_controls_page',
      'client_safe.advanced_features.timezone_controls_backend_workflows',
      'client_safe.expose_id_option.advanced_features',
      'client_safe.advanced_features.parens',
    ],
  ],
  ['.advanced-options-wrapper', ['client_safe.advanced_features.timezone_controls']],
  [
    'Domain',
    [
      'client_safe.app_topdomain',
      'client_safe.general_keys.google_map_key',
      'client_safe.sendgrid_verified',
      'secure.sendgrid_key',
      'client_safe.sendgrid_template_id',
      'client_safe.admin_email',
      'client_safe.admin_email_sender_name',
      'client_safe.redirect_all_to_domain',
    ],
  ],
  [
    'Language',
    [
      'client_safe.app_language',
      'client_safe.language_field',
      'client_safe.language_attribute',
      'client_safe.user_text_ids',
      'client_safe.text',
    ],
  ],
  [
    'Metatags',
    [
      'client_safe.facebook_meta_tag_title',
      'client_safe.facebook_meta_tag_site_name',
      'client_safe.facebook_meta_tag_description',
      'client_safe.facebook_meta_tag_image',
      'client_safe.expose_text_tags',
      'client_safe.enable_canonical_url',
      'client_safe.customize_robots_txt',
      'client_safe.custom_robot_txt',
      'client_safe.generate_sitemap',
      'client_safe.sitemap_pages',
      'client_safe.custom_header_meta_tag_content',
      'client_safe.custom_header_meta_tag_body_content',
      'client_safe.301_redirects',
      'client_safe.allow_wildcards',
      'client_safe.hosted_files',
    ],
  ],
  [
    'API',
    [
      'client_safe.exposes_wf_api',
      'client_safe.exposes_get_api',
      'client_safe.use_captions_for_get',
      'client_safe.hide_swagger_api',
      'secure.api_tokens',
      'client_safe.max_recursive_workflow_depth_test',
      'client_safe.max_recursive_workflow_depth_live',
      'secure.oauth_login_page',
      'secure.oauth_client_apps',
      'client_safe.discourse',
      'secure.discourse_sso_key',
      'client_safe.suppress_welcome_message',
      'client_safe.require_activation',
      'client_safe.avatar_url',
    ],
  ],
  ['Sub apps', ['client_safe.sub_apps']],
  [
    'KestroVersion',
    [
      'client_safe.kestro_version',
      'client_safe.kestro_version_last_update',
      'client_safe.kestro_version_previous',
      'client_safe.feature_flags',
    ],
  ],
  [
    'Mobile',
    [
      'secure.mobile.app_display_name',
      'secure.mobile.icon',
      'secure.mobile.splash_screen_bg_color',
      'secure.mobile.app_scheme',
      'secure.mobile.apple.bundle_id',
      'secure.mobile.apple.team_id',
      'secure.mobile.apple.key_id',
      'secure.mobile.apple.issuer_id',
      'secure.mobile.apple.app_apple_id',
      'secure.mobile.apple.device_family',
      'secure.mobile.apple.private_key',
      'secure.mobile.apple.apns.key_id',
      'secure.mobile.apple.apns.private_key',
      'secure.mobile.android.package_name',
      'secure.mobile.android.json_key',
      'secure.mobile.android.key_path',
      'secure.mobile.android.key_alias',
      'secure.mobile.android.key_password',
      'secure.mobile.android.google_services_json',
      'secure.mobile.android.fcm.private_key',
      'client_safe.mobile.android.app_settings_validated',
      'client_safe.mobile.apple.app_settings_validated',
      'client_safe.mobile.apple.checklist_items',
      'client_safe.mobile.android.checklist_items',
    ],
  ],
];

/** Where a setting is edited: a sub-tab, a page element, or nowhere. */
export const SETTINGS_LOCATION: Record<string, Place> = Object.fromEntries(
  settings_by_place.flatMap(([place, paths]) => paths.map((path) => [`settings.${path}`, place])),
);
