interface RemoteFlag {
  description: string;
  ownedBy: string;
}

/** Flags that the product-analytics service serves to the editor. */
export const AmplitudeFeatureFlagID = {
  AI_CUSTOM_PAGE_GENERATION: 'ai-custom-pages-v0',
  API_STREAMING_ALPHA: 'api-streaming-alpha',
  LOAD_INTERCOM_SNIPPET: 'load-intercom-snippet',
  NATIVE_MOBILE_ALPHA: 'native-mobile-v0',
  NEW_PLUGIN_MODAL_DATA_TRACKED: 'new-plugin-modal-data-tracking',
  VERIFY_AGENCY_USER_2FA: 'verify-agency-user-2fa',
  WORKLOAD_NOTIFICATION_RULES: 'workload-notification-rules',
  WORKLOAD_PIE_CHART_IMPROVEMENTS: 'workload-pie-chart-update',
  WORKLOAD_TEMPORARY_BANNER: 'workload-temporary-banner',
  CONVERSATIONAL_EDITING: 'conversational-editing',
} as const;

const flag = (description: string): RemoteFlag => ({ description, ownedBy: 'Kestro' });

export const AMPLITUDE_FEATURE_FLAGS: Record<
  (typeof AmplitudeFeatureFlagID)[keyof typeof AmplitudeFeatureFlagID],
  RemoteFlag
> = {
  'ai-custom-pages-v0': flag('AI page generation'),
  'api-streaming-alpha': flag('API Streaming'),
  'load-intercom-snippet': flag(
    "Working around Intercom's incomplete visibility logic for Intercom messenger",
  ),
  'native-mobile-v0': flag('Native mobile alpha'),
  'new-plugin-modal-data-tracking': flag(
    'Show a new modal that includes whether data is tracked when submitting a plugin',
  ),
  'verify-agency-user-2fa': flag('Redirect agency users not using 2FA'),
  'workload-notification-rules': flag('Enable notification rules set by user'),
  'workload-pie-chart-update': flag('Improvements to the Workload Pie Chart'),
  'workload-temporary-banner': flag(
    'Show banner explaining Workload erroneous Page tags for Elasticsearch',
  ),
  'conversational-editing': flag('Enable conversational editing in AI-generated apps'),
};

/** The variant of a remote flag that turns its feature on. */
export const ON_VARIANT_ID = 'on';

/** Query field and experimental feature of the version-control changelog. */
export const VC_CHANGELOG = 'vc_changelog';
/** Switch of the property editor's redesign. */
export const PE_REDESIGN = 'pe_redesign';
/** A global flag of the page: the list-paging actions then work on tables too. */
export const TABLE_ELEMENT_GA = 'zudir';
export const DRAVIK_AI_CHATBOT = 'dravik';
