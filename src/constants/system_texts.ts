/** Sections of the runtime's texts; those of the built-in plugins have the plugins' ids. */
export const HardcodedPlugin = {
  Mobile: 'MOBILE',
  Core: 'CORE',
  BuiltIn: 'BUILT_IN',
  /** The author's own texts, by text id. */
  UserTexts: 'USER_TEXTS',
  Stripe: 'stripe',
  Braintree: 'braintree',
  CookieConsent: 'cookieconsent',
  FullCalendar: 'fullcalendar',
  Mailchimp: 'mailchimp',
  MultiFileUpload: 'multifileupload',
  RecorderJs: 'recorderjs',
  Select2: 'select2',
  TestCore: 'TEST_CORE',
} as const;

/** Shown for a text that no language has. */
export const NO_TRANSLATION = '(no translation)';

/** Texts for the first request of each permission. */
export const MobileSystemTexts = {
  FirstCamera: 'FIRST_CAMERA',
  FirstPhotoLib: 'FIRST_PHOTO_LIB',
  FirstLocationForeground: 'FIRST_LOCATION_FOREGROUND',
  FirstMicrophone: 'FIRST_MICROPHONE',
} as const;

/** Keys of the section `Mobile`. */
export const MobileTextName = {
  CameraHeader: 'CAMERA_HEADER',
  CameraBody: 'CAMERA_BODY',
  CameraAck: 'CAMERA_ACK',
  PhotoLibHeader: 'PHOTO_LIB_HEADER',
  PhotoLibBody: 'PHOTO_LIB_BODY',
  PhotoLibAck: 'PHOTO_LIB_ACK',
  LocationHeader: 'LOCATION_HEADER',
  LocationBody: 'LOCATION_BODY',
  LocationAck: 'LOCATION_ACK',
  LocationCancel: 'LOCATION_CANCEL',
  ...MobileSystemTexts,
} as const;
