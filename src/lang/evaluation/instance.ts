import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Watcher } from '@/u/shared/async/autorun';

/** What evaluation asks of the object that shows an element. */
export interface Instance {
  readonly element: GenericElement;
  parent(): Instance | null | undefined;
  /** Looks around the instance for the one that shows the element of that id. */
  find_instance_by_id(id: string): Instance | null | undefined;
  root_instance(): Instance | null | undefined;
  is_destroyed(): boolean;
  on_destroy(fn: () => void): void;

  run_mode(): boolean;
  edit_mode(): boolean;
  responsive_mode(): boolean;
  reusable_edit_mode(): boolean;

  /** Its own context, kept for life; `fresh` makes it draw the same random numbers again. */
  prop_eval_context(fresh?: boolean): EvalContext;
  on_run_eval_error(name: string, error: unknown): void;
  get_static_property(name: string, only_static?: boolean): AuthorValue;
  state(name: string): AuthorValue;
  _dimension_box(dimension: 'width' | 'height'): AuthorValue;

  /** By property name, or by "state:" and what identifies a condition. Made here on first use. */
  _watchers?: Record<string, Watcher<AuthorValue>>;
  _created_watchers?: Record<string, true>;
  /** While set, asking whether the instance is visible is an error. */
  evaluating_visibility: boolean;
}
