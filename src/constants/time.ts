/** Factors between units of time. A year has 365 days. */
export const YEAR_MONTH = 12;

export const DAY_H = 24;
export const WEEK_H = 168;
export const THIRTY_DAY_H = 720;
export const YEAR_H = 8760;

export const MINUTE_S = 60;
export const HOUR_S = 3600;
export const DAY_S = 86400;
export const WEEK_S = 604800;
export const THIRTY_DAY_S = 2592000;
export const YEAR_S = 31536000;

export const SECOND_MS = 1000;
export const MINUTE_MS = 60000;
export const HOUR_MS = 3600000;
export const DAY_MS = 86400000;
export const WEEK_MS = 604800000;
export const YEAR_MS = 31536000000;

export const MILLISECONDS_US = 1000;
export const MILLISECONDS_NS = 1000000;
export const MICROSECONDS_NS = 1000;

export const TimeUnit = { MINUTE: 'minute', HOUR: 'hour', DAY: 'day' } as const;
export type TimeUnit = (typeof TimeUnit)[keyof typeof TimeUnit];

/**
 * Milliseconds after which a picture, an icon or a font is asked for again that a bad network may have lost.
 * Browsers don't tell whether there is such a file.
 */
export const PAUSES_FOR_LOST_FILES: readonly number[] = [1000, 10_000];
