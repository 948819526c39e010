/**
 * Placeholder texts and icon names, one pair for dates, one for times.
 */
export const DEFAULT_PLACEHOLDER_DATE = 'Select date';
export const DEFAULT_ICON_DATE = 'phosphor calendar-blank';
export const DEFAULT_PLACEHOLDER_TIME = 'Select time';
export const DEFAULT_ICON_TIME = 'phosphor clock';
