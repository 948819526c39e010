/*
 * Computes, checks and reports the selection of a list, which lives in the list's state `value` as
 * positions, while the entries come from its state `list_data`. Positions and array indexes
 * differ, so every crossing goes through the two conversion helpers. The default selection is
 * looked up by equality of entries. A user's selection is remembered by key at each `user_submit`
 * and turned back into positions when the keys change. The messages for the list and for its
 * entries read that same state, an entry by way of its parent.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { ListWrapper } from '@/db/values/ListWrapper';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { find_watcher, owned_watcher } from '@/lang/evaluation/instance_watchers';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import {
  list_wrapper_index_to_value,
  value_to_list_wrapper_index,
} from '@/lang/mobile_views/list_scaffolds';
import { or_throw } from '@/lib';
import type { Watcher } from '@/u/shared/async/autorun';
import { key_of } from './lists';
import { state_message } from './state_message';

/* What a user has selected of a list: the positions of the entries, counted from 1. */

type Messages = Record<string, MessageSpec>;

/**
 * Fixes the name now and evaluates the property at each call, so a message follows a limit that
 * changes while the page runs.
 */
const property =
  (name: string) =>
  (instance?: ElementInstance): AuthorValue =>
    evaluate_property(instance, name);

/**
 * Null means that no selection is set, which is not the same as an empty one: the list messages
 * answer null to the first and a list to the second.
 */
const selection = (list: ElementInstance | null | undefined): number[] | null =>
  list?.state('value') ?? null;
const entries = (list: ElementInstance): AuthorValue[] => list.state('list_data')?.all() ?? [];
const is_there = (value: AuthorValue) => value != null;

/** The entries that the property `default` names. Every entry that asks gets the same answer. */
export function starting_selection(instance: ElementInstance): number[] {
  // The watcher is found again by its name, so the search through the list is shared and not
  // repeated for each entry. Until there is a value the selection is empty.
  const watcher = find_watcher(instance, 'starting selection', () =>
    owned_watcher(instance, () => find_default(instance)),
  );
  return watcher?.get() ?? [];
}

/**
 * Every entry equal to a default is selected, duplicates too: with the entries a, b, a and the
 * default a, the result is the positions 1 and 3. Without a default or without data it is empty.
 */
function find_default(instance: ElementInstance): number[] {
  const chosen = evaluate_property(instance, 'default');
  const list: ListWrapper | null = is_there(chosen) ? instance.state('list_data') : null;
  if (!list) return [];
  const type = ktypes.get(list.get_item_ktype_id());
  // The default may be a list or a single value. What has a method `all` is taken as a list.
  const sought: AuthorValue[] = typeof chosen.all === 'function' ? chosen.all() : [chosen];
  return list
    .all()
    .flatMap((entry, index) =>
      is_there(entry) && sought.some((one) => type.equals(entry, one))
        ? [list_wrapper_index_to_value(index)]
        : [],
    );
}

/**
 * Keeps the user's choice with what he chose. When entries come, go or move, also while nobody draws
 * the list, the positions of those that he selected are looked up anew.
 */
export function follow_selected(instance: ElementInstance): void {
  // Hides the function `entries` of this module inside `follow_selected`. It stays unset until a
  // submit finds the list ready.
  let entries: Watcher<unknown[]> | undefined;
  /** Of each selected entry its key, and how many equal ones stand before it. */
  let selected: [key: unknown, rank: number][] = [];
  const find = (keys: unknown[]) => {
    // Writes only where the state holds an array, so that a list without a selection of its own
    // doesn't get one here.
    const is_users = Array.isArray(instance.state('value', undefined, true));
    if (is_users) instance.state('value', selected.flatMap(position_in(keys)));
  };
  instance.on_message('user_submit', () => {
    const watcher =
      entries ?? owned_watcher(instance, () => read_keys(instance.state('list_data')));
    const [is_ready, keys] = watcher.get_current();
    // While the list is still loading there are no keys to remember, so the earlier memory stays
    // and the next submit tries again.
    if (!is_ready) return;
    // With the keys a, b, a and position 3 selected, this remembers the key a with rank 1, as one
    // equal key stands before it. The rank tells duplicates apart.
    selected = (selection(instance) ?? []).map((position) => {
      const index = value_to_list_wrapper_index(position);
      const key = keys[index];
      return [key, keys.slice(0, index).filter((other) => other === key).length];
    });
    // Registered once, after `selected` is filled, since `find` replaces the selection with what
    // it finds for the remembered entries.
    if (!entries) watcher.on_value(find);
    entries = watcher;
  });
}

/** As the list reads them to show them. */
const read_keys = (list: ListWrapper | null): unknown[] => list?.all().map(key_of) ?? [];

const position_in =
  (keys: unknown[]) =>
  ([key, rank]: [unknown, number]): number[] => {
    // Rank 1 of key a in c, a, b, a takes the second of the indexes 1 and 3, which is position 4.
    // If too few equal keys are left the slice is empty, and `flatMap` drops the entry from the
    // selection.
    const equal = keys.flatMap((other, index) => (other === key ? [index] : []));
    return equal.slice(rank, rank + 1).map(list_wrapper_index_to_value);
  };

export function is_valid_selection(
  selected: number[] | null | undefined,
  instance: ElementInstance,
): boolean {
  const read = (name: string) => evaluate_property(instance, name);
  const count = selected?.length ?? 0;
  // Decided before any limit: an optional list accepts an empty selection even if it asks for
  // exactly three.
  if (!count) return read('mandatory') !== true;
  if (read('select_type') === 'single') return count === 1;
  switch (read('multi_select_type')) {
    case 'unlimited':
      return true;
    case 'exact':
      return count === read('exact_selection');
    default:
      // Both bounds are included: 2 to 4 accepts two, three or four. An unset maximum counts as 0,
      // so no selection that gets here passes.
      return (
        count >= (read('range_selection_min') ?? 0) && count <= (read('range_selection_max') ?? 0)
      );
  }
}

/** Adds what a selectable list tells of its selection. */
export function add_selection_messages(messages: Messages, element: GenericElement): void {
  const list_type = element.get_state_value('list_data');
  const item_type = list_type.inner() ?? kestro_null;
  // Wraps a choice among the entries into a message's function that returns a static list. The
  // item type comes from the current data, or is the null type when there is none.
  const some_entries =
    (choose: (entries: AuthorValue[], selected: number[]) => AuthorValue[]) =>
    (instance?: ElementInstance) => {
      const selected = selection(instance);
      if (!instance || !selected) return null;
      const list: ListWrapper | null = instance.state('list_data');
      const ktype_id = list?.get_item_ktype_id() ?? kestro_null;
      return or_throw()
        .db_instance()
        .static_list(ktype_id, choose(entries(instance), selected));
    };

  // Read from the element and not from an instance, because it decides which messages exist at
  // all. Their values are computed later, for each instance.
  const select_type = element.get_static_property('select_type');
  if (select_type === 'single') {
    messages.selected_choices = state_message(
      " 's selected choice",
      item_type,
      (instance?: ElementInstance) => {
        const [first] = selection(instance) ?? [];
        if (!instance || first === undefined) return null;
        return entries(instance)[value_to_list_wrapper_index(first)] ?? null;
      },
    );
  } else {
    messages.list_of_selected_choices = state_message(
      " 's list of selected choices",
      list_type,
      // A list that has become shorter may lack what was selected.
      some_entries((all, selected) =>
        selected.map((position) => all[value_to_list_wrapper_index(position)]).filter(is_there),
      ),
    );
    messages.list_of_unselected_choices = state_message(
      " 's list of unselected choices",
      list_type,
      some_entries((all, selected) =>
        all.filter((_, index) => !selected.includes(list_wrapper_index_to_value(index))),
      ),
    );
  }
  // The limits get messages only for a multiple selection, whatever `multi_select_type` still
  // holds on a single one.
  const limits = select_type === 'multi' ? element.get_static_property('multi_select_type') : null;
  if (limits === 'range') {
    messages.range_selection_min = state_message(
      "'s minimum number of selections",
      'number',
      property('range_selection_min'),
    );
    messages.range_selection_max = state_message(
      "'s maximum number of selections",
      'number',
      property('range_selection_max'),
    );
  }
  if (limits === 'exact') {
    messages.exact_selection = state_message(
      "'s number of allowed selections",
      'number',
      property('exact_selection'),
    );
  }
  messages.is_disabled = state_message(' is disabled', 'boolean', property('disabled'));
}

/** What an entry tells hangs on the selection alone: a tap reads no list. */
export const entry_messages: Messages = {
  selected: state_message(' is selected', 'boolean', is_selected),
  isnt_selected: state_message(
    " isn't selected",
    'boolean',
    (entry?: ElementInstance) => !is_selected(entry),
  ),
  is_disabled: state_message(' is disabled', 'boolean', is_full_without),
};

/**
 * Has to remain a function declaration: `entry_messages` above uses it while the module loads,
 * before a constant down here would have its value.
 */
function is_selected(entry?: ElementInstance): boolean {
  // `cell_index` is compared with the positions without conversion, so it must count from 1 as
  // they do.
  return !!selection(entry?.parent())?.includes(entry?.state('cell_index'));
}

/** Whether nothing more can be selected. */
function is_full_without(entry?: ElementInstance): boolean {
  const list = entry?.parent();
  // A selected entry never counts as disabled, even when the limit is reached. With a maximum of 3
  // and three selected, the fourth entry is disabled and those three are not.
  if (!list || is_selected(entry)) return false;
  const count = selection(list)?.length ?? 0;
  const read = (name: string) => evaluate_property(list, name);
  const kind = read('multi_select_type');
  return (
    (read('select_type') === 'single' && count === 1) ||
    (kind === 'exact' && count === read('exact_selection')) ||
    (kind === 'range' && count === read('range_selection_max'))
  );
}
