import client_config from '@/client_config';
import { BreakingRevisionTopic, LastChangeTopic } from '@/constants/notifier_topics';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { ensure_kestro_error } from '@/u/shared/errors';
import { is_record } from '@/u/shared/k_object';
import { watch } from './notifier_client';

type Path = string[];

/** Applies changes to the running app, beyond its definition. */
export interface ChangeProcessor {
  can_process(path: Path, data: AuthorValue): boolean;
  process(path: Path, data: AuthorValue): void;
}

interface Change {
  path: Path;
  data: AuthorValue;
  /** "overwrite": the definition is to be loaded as a whole. */
  action?: string;
  last_change: AuthorValue;
  last_change_date: AuthorValue;
}

/** Called with what has moved on and how far, each time that this is announced. */
type Refresh = (announced: 'last change' | 'breaking revision', revision: string) => void;

/**
 * Calls back when the app's definition or the platform has moved on, for as long as the app runs.
 * With a processor, changes of the definition are applied in place as far as it can.
 */
export function watchChanges(
  processor: ChangeProcessor | null | undefined,
  refresh: Refresh,
): void {
  const { app } = or_throw();
  const { json } = app();
  const { appname, app_version } = or_throw();
  const apply_changes = processor && change_applier(processor, refresh);

  watch(
    [LastChangeTopic, appname(), app_version()],
    () => Number(json.child('last_change_as_of').get()) || 0,
    ({ message }) => {
      const running = app().last_change();
      if (!message || message === String(running)) return;
      if (apply_changes?.(message)) return;
      console.log('PLEASE REFRESH:', 'last change', message, running);
      refresh('last change', message);
    },
  );
  const { breaking_revision } = client_config;
  watch(
    [BreakingRevisionTopic],
    () => breaking_revision,
    ({ version }) => {
      if (!version || String(version) === String(breaking_revision)) return;
      console.log('BREAKING REVISION:', 'breaking revision', version, breaking_revision);
      refresh('breaking revision', String(version));
    },
  );
}

/** Gives false once something could not be applied: from then on only a refresh helps. */
function change_applier(processor: ChangeProcessor, refresh: Refresh) {
  let needs_refresh = false;
  let is_pending = false;
  let next: string | undefined;

  function give_up(revision: string): void {
    needs_refresh = true;
    refresh('last change', revision);
  }

  function fetch(revision: string): void {
    is_pending = true;
    const { app, location } = or_throw();
    const body = { last_change: app().last_change() };
    location.post<Change[]>('server://user/app_changes', body, (failure, changes) => {
      is_pending = false;
      if (failure) {
        log(ensure_kestro_error(failure));
        give_up(revision);
      } else if (changes?.length && !apply(changes, processor)) give_up(revision);
      const waiting = next;
      next = undefined;
      if (waiting && !needs_refresh) fetch(waiting);
    });
  }

  return (revision: string): boolean => {
    if (needs_refresh) return false;
    if (is_pending) next = revision;
    else fetch(revision);
    return true;
  };
}

function apply(changes: readonly Change[], processor: ChangeProcessor): boolean {
  if (changes.some(({ action }) => action === 'overwrite')) return false;
  const merged = merge_changes(changes);
  if (!merged.every(({ path, data }) => processor.can_process(path, data))) return false;
  const { json } = or_throw().app();
  const { last_change, last_change_date } = changes.at(-1) as Change;
  json.child('last_change').set(String(last_change));
  json.child('last_change_date').set(last_change_date);
  for (const { path, data } of merged) {
    json.by_path(path.join('.'))._set(data);
    processor.process(path, data);
  }
  return true;
}

type Merged = Pick<Change, 'path' | 'data'>;

/** One change for each place, none of them inside another. */
export function merge_changes(changes: readonly Merged[]): Merged[] {
  const merged = new Map<string, Merged>();
  for (const { path, data } of changes) {
    const key = path.join('.');
    for (const inner of merged.keys()) if (inner.startsWith(`${key}.`)) merged.delete(inner);
    const [around] = [...merged].find(([outer]) => key.startsWith(`${outer}.`)) ?? [];
    if (around === undefined) merged.set(key, { path, data });
    else {
      const outer = merged.get(around) as Merged;
      outer.data = with_member(outer.data, path.slice(outer.path.length), data);
    }
  }
  return [...merged.values()];
}

function with_member(record: AuthorValue, [name, ...rest]: Path, data: AuthorValue): AuthorValue {
  if (name === undefined) return data;
  const members = is_record(record) ? record : {};
  return { ...members, [name]: with_member((members as AuthorValue)[name], rest, data) };
}
