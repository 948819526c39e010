import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { PromiseClass } from '@/u/shared/async/k_async';
import { get_or_make } from '@/u/shared/get_or_make';
import * as k_object from '@/u/shared/k_object';

/** Where an input writes to: a field of the thing that its group, cell or page shows. */
export interface Target {
  type?: string | null;
  thing?: AuthorValue;
  /** Finds the thing, where a group has yet to learn which one it is to show. */
  sought?(): Target;
  /** The thing has been chosen, and the last one is still in sight: what is typed now is for neither. */
  is_in_doubt?: boolean;
}

/** A target with what stands in its field. */
export interface Shown extends Target {
  value: AuthorValue;
}

/** What somebody has begun for the thing that he saw. By the end another one may be shown there. */
interface Edit {
  target: Target | undefined;
}

/** In a field of a web page, which tells of what is typed only when its writer pauses. */
interface Typing extends Edit {
  tell_now(): void;
}

/** What is known of one input beside its states, which the app's expressions read. */
interface InputRecord {
  /** The thing whose field it shows, also while that of the next one is on its way. */
  shown?: Shown | undefined;
  /** While somebody types and the element hasn't heard of it. */
  typing?: Typing | undefined;
  /** What has been changed, and not submitted. */
  edit?: Edit | undefined;
  /** What was submitted, and stands in the field until its thing has come. */
  waiting?: { words: string; target: Target } | undefined;
  /** When it has last been changed by its user, by this device's clock. */
  changed_at?: number;
  /** When a workflow has emptied it that somebody had filled. */
  emptied_at?: number;
  /** The latest request that saves what was filled in. */
  saving?: PromiseClass<unknown>;
  /** Whether its starting content is being worked out. */
  is_starting?: boolean;
  /** Whether a change waits for workflows that still run. */
  has_waiting_change?: boolean;
  is_emptied_at_log_out?: boolean;
}

const records = new WeakMap<ElementInstance, InputRecord>();

export const record_of = (input: ElementInstance): InputRecord =>
  get_or_make(records, input, (): InputRecord => ({}));

/** For which thing somebody types there, if he does and the input is bound. */
export function begun_target(input: ElementInstance): Target | undefined {
  const { typing, edit } = records.get(input) ?? {};
  return (edit ?? typing)?.target;
}

/** Whether somebody types there for the thing that comes after the last one. */
export function types_for_next(input: ElementInstance, last: AuthorValue): boolean {
  const target = begun_target(input);
  return !!target && (!!target.sought || !k_object.compare(target.thing, last));
}
