/*
 * Answers questions about an app by its exact name, from the flags in one table; a name that the
 * table lacks gets false. The set of hard-coded names is drawn from the same table at the first
 * call and then kept.
 */
import { SPECIAL_APPS, type SpecialApp } from '@/constants/special_apps';

const flag =
  (name: keyof SpecialApp) =>
  (appname: string): boolean =>
    !!SPECIAL_APPS.get(appname)?.[name];

export const is_blocked = flag('blocked');
export const is_forkable = flag('forkable');
export const is_hardcoded = flag('hard_code');
export const is_local_editable = flag('editable');
export const is_vantor = flag('vantor');
export const is_test = flag('test');
export const no_issue_checker = flag('no_issue_checker');

let hardcoded: ReadonlySet<string> | undefined;

/** The same set at every call. */
export function hardcoded_apps(): ReadonlySet<string> {
  hardcoded ??= Object.freeze(new Set([...SPECIAL_APPS.keys()].filter(is_hardcoded)));
  return hardcoded;
}
