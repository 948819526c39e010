/*
 * Turns the entries in the map's marker_data state into the processed_markers state. An outer
 * autorun matches entries to watchers by id, and each watcher works out one marker through
 * make_marker. The results are then read together and stored under keys made of place, id and
 * icon. The watchers outlive a single run and are destroyed when their entry leaves the list or
 * the instance goes.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { eval_property_with_states, evaluate_property } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import { Watcher } from '@/u/shared/async/autorun';
import { type KeyBase, throw_not_ready } from '@/u/shared/async/k_async';
import { getLocation, type ProcessedMarker } from './map_utils';

type Keyed = [key: string, marker: ProcessedMarker];

/**
 * Keeps a marker for each entry of the map's data that has a place. Each is worked out by itself: of a
 * thousand couriers, one that moves costs one marker.
 */
export function follow_markers(instance: ElementInstance): void {
  let known = new Map<unknown, Watcher<Keyed | undefined>>();
  const stop = (watchers: typeof known) => {
    for (const watcher of watchers.values()) watcher.destroy();
  };

  instance.autorun(() => {
    const list = instance.state('marker_data');
    const entries: AuthorValue[] = typeof list?.all === 'function' ? list.all() : [];
    const type = ktypes.get(evaluate_property(instance, 'marker_data_type'));
    const present: typeof known = new Map();
    for (const entry of entries) {
      // Only things change by themselves; another value is another entry.
      const id = entry?._id?.() ?? entry;
      // Empty entries and repeats are passed over: ids A, B, A give two watchers.
      if (id == null || present.has(id)) continue;
      const watcher = known.get(id) ?? Watcher(() => make_marker(instance, type, entry));
      // Taking a watcher out of the old map spares it: going from A, B to B, C reuses B, makes C,
      // and leaves A behind to be stopped.
      known.delete(id);
      present.set(id, watcher);
    }
    stop(known);
    // Has to come before read_all, which may throw: the next run then finds these watchers instead
    // of making them again.
    known = present;
    instance.state('processed_markers', Object.fromEntries(read_all(present.values())));
  });
  instance.on_destroy(() => stop(known));
}

/** Asks all of them before it waits for one, so that what they miss loads together. */
function read_all(watchers: Iterable<Watcher<Keyed | undefined>>): Keyed[] {
  const markers: Keyed[] = [];
  let missing: KeyBase | undefined;
  for (const watcher of watchers) {
    const [is_ready, outcome] = watcher.get_current();
    if (is_ready === false) missing ??= outcome as KeyBase;
    else if (is_ready && outcome) markers.push(outcome as Keyed);
  }
  // Nothing is stored while a marker is still loading, so the state keeps its former markers
  // rather than a partial set.
  if (missing) throw_not_ready(missing);
  return markers;
}

function make_marker(
  instance: ElementInstance,
  type: KtypeObject,
  entry: AuthorValue,
): Keyed | undefined {
  const property = (name: string) => evaluate_property(instance, name);
  // An address is its own place and has no fields to read, so field gives null for it and it gets
  // no title.
  const is_thing = type.id() !== 'geographic_address';
  const field = (name: string): AuthorValue => {
    const message = type.get_message(property(name) ?? '');
    return is_thing && !message.is_not_found() ? message.evaluate(entry) : null;
  };
  /** "upload" is one picture for all markers, "field" one of each thing's own. */
  const picture = (source: string, upload: string, of_field: string): string | undefined => {
    const choice = property(source);
    if (choice === 'upload') return property(upload) || undefined;
    return (choice === 'field' && field(of_field)) || undefined;
  };

  const position = getLocation(is_thing ? field('location_field') : entry);
  // An entry without a usable place yields no marker, and read_all leaves it out.
  if (!position) return undefined;
  const id: string | undefined = entry._id?.();
  const icon = picture(
    'use_customized_marker_icon_for_list',
    'custom_marker_icon',
    'custom_marker_field',
  );
  const has_title = is_thing && ['on_click', 'always'].includes(property('show_info_window'));
  const marker: ProcessedMarker = {
    position,
    kestro_object: entry,
    kestro_marker_equals: (other) => type.equals(entry, other),
    selected_icon:
      picture('custom_selected_icon', 'custom_selected_icon_image', 'custom_selected_icon_field') ??
      null,
    ...(id && { id }),
    ...(icon && { icon }),
    ...(has_title && { title: caption(instance, type, entry) }),
  };
  // Two things at one place differ by id and both stay; equal addresses without an id share a key,
  // and the last one wins.
  return [`(${position.lat}, ${position.lng})${id ?? ''}${icon ?? ''}`, marker];
}

const caption = (instance: ElementInstance, type: KtypeObject, entry: AuthorValue) =>
  eval_property_with_states(
    instance.element,
    'marker_caption_expression',
    instance.get_injected_context(entry, type.id()),
  );
