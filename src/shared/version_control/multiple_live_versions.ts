/*
 * Works with the deployed copies of an app's live version: it recognizes them by name, sorts them
 * by deployment, finds the engine number of the latest, and asks the editor's server to retire a
 * copy or to fail its build. Reading works on the version records passed in. The requests take the
 * app and the user from the global library, which must be set before they are called.
 */
import { LIVE_VERSION } from '@/constants/locations';
import { MOBILE_ENGINE_NUMBER } from '@/constants/mobile_engine';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';

/** An app may keep several deployed copies of its live version: "live." and a suffix. */
const COPY_PREFIX = `${LIVE_VERSION}.`;

export const isLiveVersionCopy = (version: string): boolean => version.startsWith(COPY_PREFIX);

export const isLiveVersion = (version?: string | null): boolean =>
  version === LIVE_VERSION || (!!version && isLiveVersionCopy(version));

/** The name under which all copies of the live version share stored data and addresses. */
export function canonicalizeLiveVersion<V extends string | null | undefined>(
  version: V,
): V | typeof LIVE_VERSION {
  // Names of other versions, null and undefined come back unchanged: 'live.a' gives 'live', 'test'
  // stays 'test'.
  return isLiveVersion(version) ? LIVE_VERSION : version;
}

export interface VersionRecord {
  live_version_metadata?: {
    status?: string;
    /** Milliseconds since the epoch. */
    deploy_timestamp?: number;
    mobile_engine_number?: number;
  };
}

export interface CopiesQuery {
  versions: Record<string, VersionRecord>;
  sortOrder?: 'ascending' | 'descending';
  statuses?: string[];
}

export function getLiveVersionCopiesByStatusSorted(query: CopiesQuery): Map<string, VersionRecord> {
  const { versions, sortOrder = 'ascending', statuses = ['available'] } = query;
  // A copy without a time counts as deployed at 0, so it comes before the dated ones in ascending
  // order.
  const deployed = ({ live_version_metadata }: VersionRecord) =>
    live_version_metadata?.deploy_timestamp ?? 0;
  // Turns the sign of the comparison. Copies with equal times keep the order of the record in both
  // directions, since the sort is stable.
  const direction = sortOrder === 'ascending' ? 1 : -1;
  // A Map is walked in the order of insertion, so callers can rely on the order of its keys and
  // values.
  return new Map(
    Object.entries(versions)
      .filter(([name, { live_version_metadata }]) => {
        const status = live_version_metadata?.status;
        // A copy without a status is left out, whatever statuses are asked for.
        return isLiveVersionCopy(name) && !!status && statuses.includes(status);
      })
      .sort(([, a], [, b]) => direction * (deployed(a) - deployed(b))),
  );
}

export function getLastDeployedEngineNumber(versions: Record<string, VersionRecord>): number {
  const statuses = ['available', 'in_progress'];
  // Ascending is the default order, so the last one is the newest. Builds in progress are asked
  // for too, because the default would take the available ones only.
  const latest = [...getLiveVersionCopiesByStatusSorted({ versions, statuses }).values()].at(-1);
  // Before the first copy there is no build to go by, so the number built into the code is given.
  if (!latest) return MOBILE_ENGINE_NUMBER;
  const number = latest.live_version_metadata?.mobile_engine_number;
  // Only the latest copy is asked: when it has no number this throws, even if an older one has
  // one, rather than report an outdated engine.
  if (number == null) {
    throw new UnexpectedError('Missing kestro engine number from previous build', {
      appname: or_throw().appname(),
      app_version: or_throw().app_version(),
    });
  }
  return number;
}

export function formatVersionTimestamp(time: number): string {
  // The text depends on the locale and time zone of the machine. In US English "1/2/2024, 3:04:05
  // PM" becomes "Version 1-2-2024 3:04:05 PM".
  const [date = '', clock = ''] = new Date(time).toLocaleString().split(', ');
  return `Version ${date.replaceAll('/', '-')} ${clock}`;
}

export const deprecateLiveVersion = (copy: { live_app_version: string }): void =>
  tell_editor('server://appeditor/deprecate_live_version', copy);

export const forceFailMobileBuild = (copy: { live_app_version: string }): void =>
  tell_editor('server://appeditor/force_fail_mobile_build', copy);

/**
 * Both requests differ in their address alone. Callers get no result, and a failure is logged
 * instead of thrown.
 */
function tell_editor(address: string, { live_app_version }: { live_app_version: string }): void {
  const lib = or_throw();
  const body = {
    // The edited app: the editor is one itself.
    appname: lib.app().appname(),
    user_id: lib.current_user()?._id(),
    live_app_version,
  };
  lib.location.post(address, body, (error) => {
    if (error) log(error);
  });
}
