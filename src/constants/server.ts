/** The key-value stores of the platform's server. */
export const INSTANCE_NAMES = {
  SMALL: 'small',
  WORKFLOW: 'workflow',
  BIG: 'big',
  ELASTICSEARCH: 'elasticsearch',
  CACHE: 'cache',
};

/** What one of its machines does. */
export const STATES = {
  STARTING: 'starting',
  AVAILABLE: 'available',
  IN_USE: 'in_use',
  TERMINATING: 'terminating',
  EMPTY: 'empty',
};

export const SLOW_CALL_MSG = 'redis slow call';
export const SLOW_LOG_MSG = 'redis log call';
export const GEOCACHE_PREFIX = 'geo_cache_';
export const TEMP_CAPACITY_ANNOUNCEMENT = 'metering_temp_capacity_change';
