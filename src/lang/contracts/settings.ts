/*
 * The settings of an app that the runtime reads, as dotted paths. A new one is added here: no other
 * name can be asked for.
 */

/** Everybody has them who runs the app. */
export type PublicSetting =
  | 'admin_email'
  | 'adv_timezone_overridden'
  | 'app_language'
  | 'app_topdomain'
  | 'base_responsive_version'
  | 'built_in_mobile_reusables'
  | 'built_in_mobile_views'
  | 'color_tokens'
  | 'color_tokens_user'
  | 'cookie_opt_in'
  | 'default_icon_set'
  | 'default_styles'
  | 'expose_text_tags'
  | 'exposes_wf_api'
  | 'font_tokens'
  | 'font_tokens_user'
  | 'fonts'
  | 'global_tab_bar'
  | 'have_pw_policy'
  | 'initial_mobile_view'
  | 'kestro_version'
  | 'language_field'
  | `max_recursive_workflow_depth_${'live' | 'test'}`
  | 'no_legacy_responsive'
  | 'page_folders'
  | 'plugins'
  | 'pw_length'
  | 'pw_require_capital_letter'
  | 'pw_require_number'
  | 'pw_require_special_char'
  | 'responsive_breakpoints'
  | 'sendgrid_verified'
  | 'spinner_color'
  | 'status_bar_color'
  | 'style_version'
  | 'supported_mobile_languages'
  | 'twofa_name'
  | 'use_sendgrid'
  | 'text'
  | 'twofa_auth'
  | 'use_visible'
  | `advanced_features.${string}`
  | `feature_flags.${string}`
  | `general_keys.${'algolia_application_id' | 'algolia_search_key' | `google_map_${'' | 'ios_' | 'android_'}key`}`
  | `mobile.${string}_enabled`
  | `plugins.${string}`
  | `project.${'mobile' | 'web'}_app_editor`
  | `stripe_${'client_id' | 'public_key'}_${string}`
  | `text.${string}`
  | ServiceSetting;

/** Only the app's server has them, but for the scheme by which phones open the app. */
export type PrivateSetting =
  'general_keys.algolia_admin_key' | 'mobile.app_scheme' | 'sendgrid_key' | ServiceSetting;

/** What an outside service asks for, under its own names. */
export type ServiceSetting = string & { readonly of: 'service' };

export const service_setting = (service: string, name: string) =>
  `${service}_${name}` as ServiceSetting;
