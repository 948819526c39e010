import { or_throw } from '@/lib';
import { ensure_kestro_error } from '@/u/shared/errors';
import { human_friendly } from './human_friendly';
import { isLiveVersion } from './version_control/multiple_live_versions';

/**
 * What an alert says of an error that no workflow of the author has dealt with. Some tell the author what
 * a service or a plugin has said: he reads that while he tries his app, and its customers could do nothing with it.
 */
export function alert_text(thrown: unknown): string {
  const { is_for_owner } = ensure_kestro_error(thrown).args;
  return human_friendly(is_for_owner && isLiveVersion(or_throw().app_version()) ? null : thrown);
}
