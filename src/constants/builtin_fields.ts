export const EMAIL = 'email';
export const SOCIAL = '_social_networks';

export const USER_FIELDS = [
  { display: 'email', value: EMAIL },
  { display: 'Social Networks', value: SOCIAL },
];
export const DATE_FIELDS = [
  { display: 'Created Date', value: 'Created Date' },
  { display: 'Modified Date', value: 'Modified Date' },
];
export const CREATOR_FIELD = { display: 'Created By', value: 'Created By' };

/** Begins the names of the data types that a plugin service provides. */
export const SECURABLE_PREFIX = 'securable_';

/** The fields of every data type, the author's own aside. */
export const BUILTIN_CUSTOM_FIELDS = ['Created Date', 'Modified Date', 'Created By', 'Slug'];
export const BUILTIN_FIELDS = [...BUILTIN_CUSTOM_FIELDS, EMAIL, SOCIAL];
