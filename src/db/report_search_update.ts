import client_config from '@/client_config';
import { or_throw } from '@/lib';
import { log } from '@/logger';

/** How the news of a search reached its lists. Times are in milliseconds. */
export interface SearchUpdate {
  topic: string;
  received_timestamp: number;
  /** When the server wrote what changed. */
  commit_timestamp?: number;
  last_search_result_count?: number | null;
  /** How long the search was held back. */
  rate_limited_duration_ms?: number;
}

/** Tells the server how long the news took, once in many times. */
export function report_search_update(update: SearchUpdate): void {
  if (Math.random() * client_config.search_update_metrics_sample_rate >= 1) return;
  const { appname, app_version, location } = or_throw();
  const { topic, received_timestamp, commit_timestamp = received_timestamp } = update;
  const record = {
    timestamp: received_timestamp,
    appname: appname(),
    app_version: app_version(),
    'notifier.topic': topic,
    'realtime_update.type': 'search',
    'realtime_update.latency_ms': received_timestamp - commit_timestamp,
    'realtime_update.rate_limited_duration_ms': update.rate_limited_duration_ms,
    'realtime_update.last_search_result_count': update.last_search_result_count,
  };
  location.post('server://user/m/realtime_update', record, (error) => {
    if (error) log(error);
  });
}
