export interface AdvancedFeature {
  display: string;
  enabled_by_default: boolean;
  children_advanced_features?: readonly string[];
  /** While this one is off, so is the feature. */
  parent_advanced_feature?: string;
  /** Where the answer came from before the switch existed. */
  fallback?: readonly [kind: 'experimental_feature' | 'raw_path', argument: string];
}

/** Followed by "." and a feature's name, the public setting that switches the feature. */
export const ADVANCED_FEATURE_JSON_SETTINGS_PATH = 'advanced_features';

/** Features without a parent, as the editor lists them. */
export const ORDERED_ADVANCED_FEATURES = ['timezone_controls', 'expose_id_option', 'parens'];

export const ADVANCED_FEATURES: Record<string, AdvancedFeature> = {
  timezone_controls: {
    display: 'Enable timezone override controls',
    enabled_by_default: true,
    children_advanced_features: [
      'timezone_controls_date_time_inputs',
      'timezone_controls_page',
      'timezone_controls_backend_workflows',
    ],
  },
  timezone_controls_date_time_inputs: {
    display: 'Date-time inputs (Date-Time Picker and Input)',
    enabled_by_default: true,
    parent_advanced_feature: 'timezone_controls',
  },
  timezone_controls_page: {
    display: 'Page (at the individual page level)',
    enabled_by_default: false,
    parent_advanced_feature: 'timezone_controls',
    fallback: ['experimental_feature', 'timezone_improvements'],
  },
  timezone_controls_backend_workflows: {
    display: 'Backend workflows (API workflows, scheduled workflows, data triggers',
    enabled_by_default: false,
    parent_advanced_feature: 'timezone_controls',
    fallback: ['experimental_feature', 'timezone_improvements'],
  },
  expose_id_option: {
    display: 'Expose the option to add an ID attribute to HTML elements',
    enabled_by_default: false,
    fallback: ['raw_path', 'settings.client_safe.expose_id_option'],
  },
  parens: {
    display: 'Show parentheses in dynamic expressions in editor',
    enabled_by_default: false,
    fallback: ['experimental_feature', 'parens'],
  },
};
