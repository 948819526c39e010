export { DEFAULT_MOBILE_DEVICE, type DevicePreset, MOBILE_DEVICES } from './devices';

import { HOUR_MS, MINUTE_MS } from './time';

/** Elements of mobile views that repeat their content, and those that stand for one repetition. */
export const LIST_TYPES = [
  'VerticalList',
  'HorizontalList',
  'SectionList',
  'ShortList',
  'SelectableList',
];
export const LIST_ITEMS = [
  'VerticalListItem',
  'HorizontalListItem',
  'ShortListItem',
  'SelectableListItem',
];

/** The page type of mobile views. */
export const MOBILE_VIEW_TYPE = 'MobileView';

/** In pixels: what devices keep free, where no device is at hand to tell. */
export const SAFE_AREA_TOP = 50;
export const SAFE_AREA_BOTTOM = 34;
export const STANDARD_SAFE_AREA_INSETS = {
  top: SAFE_AREA_TOP,
  bottom: SAFE_AREA_BOTTOM,
  left: 0,
  right: 0,
};

/** The heights at which a sheet can stop, in percent of what it has. */
export const SNAP_PRESETS_TO_VALUE = { full: 100, large: 92, medium: 40 };
export const SNAP_PRESETS = ['full', 'large', 'medium'];
export const DEFAULT_SNAP_POINT = 'medium';

const preset_captions = { full: 'Full (100%)', large: 'Large (92%)', medium: 'Medium (40%)' };
export const SNAP_LAYOUTS_CUSTOM = { percent: '%', pixel: 'px' };
export const SNAP_LAYOUTS = {
  ...preset_captions,
  ...SNAP_LAYOUTS_CUSTOM,
  fit_content: 'Fit to content',
};
export const SNAP_LAYOUTS_NEW = {
  ...preset_captions,
  fit_content: 'Fit to content',
  custom: 'Custom',
};
export const BACKDROP_BLUR_OPTIONS = Array.from({ length: 11 }, (_, step) => String(step * 10));

/** Of the editor's preview, in pixels. */
export const WEB_PREVIEW_PADDING = 24;
export const RESPONSIVE_BAR_HEIGHT = 48;
export const supportedNonGoogleFonts = ['Arial'];

export const BUILT_IN_VIEWS = ['update_app', 'reset_password'];
export const OFFLINE_BANNER_NAME = 'offline_banner';
export const BUILT_IN_REUSABLES = [OFFLINE_BANNER_NAME];

/** Why the server gives no newer app data: there is none, or the device has it. */
export const NoAssetReason = { NO_BUNDLE: 'NO_BUNDLE', UP_TO_DATE: 'UP_TO_DATE' } as const;
export type NoAssetReason = keyof typeof NoAssetReason;

export const MAX_AVAILABLE_LIVE_VERSIONS = 5;
export const DEPRECATED_VERSION_ERROR = 'DEPRECATED_VERSION';
export const OTA_TIMEOUT = 7 * MINUTE_MS;
export const NEW_BUILD_TIMEOUT = HOUR_MS;
export const STUCK_DEPLOY_TIMEOUT = 2 * HOUR_MS;
export const deployInProgressInstructions =
  "This may take up to 45 minutes. We'll send you an email with the build files for both iOS and Android, along with further instructions. Your iOS app will be sent directly to Apple App Store Connect, and your Android app to the Google Play Console.";
export const SENT_ERROR_TO_TEAM_COPY =
  "We've sent a copy of this error message to our team so that they are aware as well.";
