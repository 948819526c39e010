/**
 * Keeps the table's key and its offering rule on one string.
 */
export const HAS_GRANTED_LOCATION_PERMISSIONS = 'Has Granted Location Permissions';
