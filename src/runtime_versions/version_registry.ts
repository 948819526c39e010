import { BLOG_URL } from '@/constants/domain';
import * as logger from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { extend } from '@/u/shared/k_object';
import { base, type VersionBehaviour } from './base';

export type { VersionBehaviour };

/** One runtime version. Its behaviour is what apps keep that run on it, or on an older one. */
export interface VersionRecord extends Partial<VersionBehaviour> {
  /** What the version changed, for the authors of apps. */
  message: string;
  /** When it was released, in milliseconds. The first version has no date. */
  date?: number;
}

export const LATEST_VERSION = 30;

const versions = Array.from({ length: LATEST_VERSION + 1 }, (_, version) => version);
const records = new Map<number, VersionRecord & { link: string }>();
let behaviours: Map<number, VersionBehaviour> | undefined;
let messages: ReturnType<typeof collect_messages> | undefined;
let warned = false;

/** Every version was announced on a page of its own. */
export function register(version: number, record: VersionRecord): void {
  records.set(version, { link: `${BLOG_URL}runtime-version-${version}`, ...record });
}

/** How the platform behaves for an app of the version. */
export function get_rv(version: number): VersionBehaviour | undefined {
  behaviours ??= build();
  return behaviours.get(version);
}

/** The version that the app stores, in whatever form, as one that there is. */
export function to_known_version(stored: unknown): number {
  const version = Math.max(0, Number.parseInt(String(stored), 10) || 0);
  if (version <= LATEST_VERSION) return version;
  if (!warned) logger.warn('The app is of a later runtime version', { version, LATEST_VERSION });
  warned = true;
  return LATEST_VERSION;
}

/** Each version lays what it carries over the behaviour of the next one. */
function build(): Map<number, VersionBehaviour> {
  let behaviour: VersionBehaviour = base;
  const built = new Map<number, VersionBehaviour>();
  for (let version = LATEST_VERSION; version >= 0; version--) {
    behaviour = extend({}, behaviour, record_of(version));
    built.set(version, behaviour);
  }
  return built;
}

function record_of(version: number) {
  const record = records.get(version);
  if (!record) throw new UnexpectedError('A runtime version is not loaded', { version });
  return record;
}

export function get_all_version_messages() {
  messages ??= collect_messages();
  return messages;
}

function collect_messages() {
  return versions.map((id) => {
    const { message, link, date } = record_of(id);
    return { id, message, link, date };
  });
}
