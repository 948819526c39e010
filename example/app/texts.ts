/**
 * Holds the English texts that the runtime shows, as one plain object without logic. The lists of
 * days and months each stand in it twice, directly under en_us and in DATE_FORMAT, from the same
 * constant, so both places agree. The days begin with Sunday, as JavaScript's getDay counts them
 * from 0. The whole object goes into number_of, so even one changed word gives the app another
 * number.
 */
const dayNames = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
/**
 * The order carries the meaning: January is at 0 and December at 11, as JavaScript's getMonth
 * counts.
 */
const monthNames = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
];

/** The runtime's own texts, by language, section and key. */
export const translation_data = {
  en_us: {
    dayNames,
    monthNames,
    yes: 'yes',
    no: 'no',
    BUILT_IN: { YES: 'yes', NO: 'no', DATE_FORMAT: { dayNames, monthNames } },
    CORE: {
      BAD_REVISION: 'There is a new version of this page. Click here to load it.',
      BAD_REVISION_PHONE: 'New version: tap to load it.',
      NAVIGATION_CONFIRMATION: 'Some of your changes are still being saved. Leave this page?',
      STILL_CHANGING: 'Some of your changes are still being saved.',
      BAD_CONNECTION: 'The connection is unstable. Please try again.',
      LOADING: 'Loading…',
      // The name of what lacks it follows.
      MISSING_INFO: 'Some information is missing: ',
      FILE_TOO_LARGE: 'This file is too large to upload.',
      NOT_ALLOWED: 'You are not allowed to do this.',
      NOT_SAVED: 'What you have changed could not be saved. Please check it and try again.',
      TEMPORARY_BUG: 'Sorry, something went wrong. Please try again.',
      UPDATE_CREDENTIAL_SUCCESS: 'Your details have been changed.',
    },
    MOBILE: {
      CAMERA_HEADER: 'No access to the camera',
      CAMERA_BODY: 'Allow access to the camera in the settings of your phone.',
      CAMERA_ACK: 'OK',
      PHOTO_LIB_HEADER: 'No access to your photos',
      PHOTO_LIB_BODY: 'Allow access to your photos in the settings of your phone.',
      PHOTO_LIB_ACK: 'OK',
      LOCATION_HEADER: 'No access to your location',
      LOCATION_BODY: 'Allow access to your location in the settings of your phone.',
      LOCATION_ACK: 'Settings',
      LOCATION_CANCEL: 'Cancel',
    },
  },
};
