/*
 * Supplies a search box with suggestions from one of four places: fixed lines, a data list,
 * geographic places or an outside index. `make_source` picks the maker by `choices_style`, and
 * each maker returns an object that keeps its own memory in a closure. Queries go in through
 * `ask`, which hands texts to a callback; `value_of` then turns a chosen text into a value, and
 * `text_of` does the reverse. For all but the fixed lines, `value_of` depends on what the same
 * source has seen before, so one source has to serve a box throughout.
 */
import { optional_modules } from '@/core/core_elements/core_elements_utilities/element_optional_utils';
import { get_address_place_autocomplete } from '@/geolocation/current_position';
import { from_address, from_place_id } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { UnexpectedError } from '@/u/shared/errors';
import * as k_object from '@/u/shared/k_object';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { load_google_map_api } from '@/web/map_script';

/** Where the suggestions of a search box come from, and what each of their texts stands for. */
export interface Source {
  /**
   * The answer may come later than the call, and answers to several queries needn't come in their
   * order.
   */
  ask(query: string, answer: (texts: readonly string[]) => void): void;
  /** Reactive. */
  text_of(value: AuthorValue): string;
  /** Nothing for a text that was never suggested. */
  value_of(text: string): AuthorValue;
}

/** Seconds. */
const TIMEOUT = 30;

/**
 * Looks the style up once, so a source doesn't change its kind afterwards. An unknown style
 * throws.
 */
export function make_source(instance: WebElementInstance): Source {
  const choices_style: string = instance.get_static_property('choices_style');
  const make = makers.get(choices_style);
  if (make) return make(instance);
  throw new UnexpectedError('Invalid choices_style property in Autocomplete Dropdown', {
    choices_style,
  });
}

const from_lines = (instance: WebElementInstance): Source => {
  const get = (): string[] => instance.element.E._get_static_choices?.(instance) ?? [];
  return {
    ask(query, answer) {
      const sought = query.trim().toLowerCase();
      // Finds the query anywhere in a line, whatever the case: "an" finds "Banana". The lines are
      // read anew for each query.
      answer(get().filter((choice) => choice.toLowerCase().includes(sought)));
    },
    text_of: (value) => value ?? '',
    value_of: (text) => (get().includes(text) ? text : null),
  };
};

/** Texts of things. Of different things with the same text each has its own, with a number. */
class ThingTexts {
  /**
   * Grows with each new text and forgets none, so texts suggested by earlier queries still lead to
   * their things.
   */
  private readonly things = new Map<string, AuthorValue>();

  text_of(thing: AuthorValue, own_text: string): string {
    const known = this.things.get(own_text);
    let text = own_text;
    if (known && !k_object.compare(known, thing)) {
      // Three different things called "Oak" become "Oak", "Oak (1)" and "Oak (2)", because the
      // number is how many like texts exist already. When the second one is asked for again, it is
      // found among them and keeps "Oak (1)".
      const alike = [...this.things].filter(
        ([other]) => other === own_text || other.startsWith(`${own_text} (`),
      );
      const same = alike.find(([, other]) => k_object.compare(other, thing));
      text = same?.[0] ?? `${own_text} (${alike.length})`;
    }
    this.things.set(text, thing);
    return text;
  }
  value_of = (text: string): AuthorValue => this.things.get(text);
}

const from_list = (instance: WebElementInstance): Source => {
  const texts = new ThingTexts();
  const key = instance.get_static_property('field_to_search');
  // Suggestions and the box's current value share these texts, so a value that was shown without
  // any search can be found by its text, too.
  const text_of = (thing: AuthorValue) =>
    thing ? texts.text_of(thing, String(thing.child?.(key)?.get() ?? '')) : '';
  const find = (query: string): string[] => {
    const list = evaluate_property(instance, 'data_source');
    if (!list || !key) return [];
    // Anything beside plain letters and digits, a space or an accent included, makes it a phrase
    // search: "new" goes out as `prefix_search`, "new y" as `match_phrase_prefix`. The test sees
    // the query untrimmed, so "new " is a phrase as well, though its value is "new".
    const constraint = {
      key,
      constraint_type: /[^a-z\d]/i.test(query) ? 'match_phrase_prefix' : 'prefix_search',
      value: query.trim().toLowerCase(),
      opts: { no_language: instance.get_static_property('no_language') },
    };
    // A missing maximum counts as 0.
    const most = evaluate_property(instance, 'ac_list_max') ?? 0;
    return list.filter([constraint]).get_children(0, most).map(text_of);
  };
  return {
    ask: (query, answer) =>
      void run_once(TIMEOUT, () => find(query)).callback((error, found) => {
        // A failed search is logged and answered with an empty list, so the box isn't left
        // waiting.
        if (error) log(error);
        answer(found ?? []);
      }),
    text_of,
    value_of: texts.value_of,
  };
};

const from_places = (instance: WebElementInstance): Source => {
  load_google_map_api();
  /** Of the latest search, by their descriptions. */
  let places = new Map<string, { id: string; name?: string }>();
  return {
    ask(query, answer) {
      const read = () => ({
        location: evaluate_property(instance, 'location'),
        radius: evaluate_property(instance, 'radius'),
      });
      run_once(TIMEOUT, read).callback((error, near) => {
        // If location and radius can't be read, the search goes on without them.
        if (error) log(error);
        get_address_place_autocomplete({ input: query, ...near }, (found: Prediction[]) => {
          // Replaces the places of the search before. Of two places with the same description the
          // later one stays.
          places = new Map(
            found.map(({ description, place_id, structured_formatting }) => [
              description,
              { id: place_id, name: structured_formatting?.main_text },
            ]),
          );
          answer([...places.keys()]);
        });
      });
    },
    text_of: (value) => ktypes.get('geographic_address').runmode_display(value) ?? '',
    value_of(text) {
      // Taken now and kept by the function below, so a later search can't change which place this
      // value means. A text that isn't among the latest places is looked up as an address.
      const place = places.get(text);
      // Looked up where it is read: there the answer can be waited for.
      const look_up = () =>
        place ? named(from_place_id(place.id), place.name) : from_address(text);
      // Gives a function and not a finished address. `toUniqueString` lets such values be told
      // apart without a lookup, by the place's id or else by the text.
      return Object.assign(look_up, { toUniqueString: () => place?.id ?? text });
    },
  };
};

/**
 * The fields used here of what the place search returns; `main_text` becomes the name of the
 * chosen place.
 */
interface Prediction {
  description: string;
  place_id: string;
  structured_formatting?: { main_text?: string };
}

/** Others may hold the same address, under no name. */
const named = (place: AuthorValue, name?: string): AuthorValue =>
  place && Object.assign(Object.create(Object.getPrototypeOf(place)), place, { name });

type AskIndex = (request: Record<string, unknown>) => void;

/** An index outside the app, which the page may bring along. */
const from_index = (instance: WebElementInstance): Source => {
  const ask_index = optional_modules.algolia_autocomplete_source as AskIndex | undefined;
  // Thrown while the source is made, not at the first query.
  if (!ask_index) throw new UnexpectedError('Missing algolia autocomplete source');
  const source = instance.element.property('algolia_source');
  // Both caches are handed to `ask_index` with each query and only read here. Having no prototype,
  // they find nothing for a text like "constructor" unless it was stored.
  const cache_text_to_object: Record<string, AuthorValue> = Object.create(null);
  const cache_text_to_field_name: Record<string, string> = Object.create(null);
  const field_to_display = instance.get_static_property('field_to_display');
  return {
    ask: (query, answer) =>
      ask_index({
        query,
        type_to_find: source.get_static_property('type_to_find'),
        field_to_search: source.get_static_property('field_to_search'),
        field_to_display,
        cb: (found: { value: string }[]) => answer(found.map(({ value }) => value)),
        cache_text_to_object,
        cache_text_to_field_name,
      }),
    text_of(value) {
      // Compares by identity: only the very object in the cache gives back its text, and with it
      // the field that this text was found in. Other values are shown by `field_to_display`.
      const shown = Object.keys(cache_text_to_object).find(
        (text) => cache_text_to_object[text] === value,
      );
      const field = (shown && cache_text_to_field_name[shown]) || field_to_display;
      return String(value?.child?.(field)?.get() ?? '');
    },
    value_of: (text) => cache_text_to_object[text],
  };
};

/**
 * Has to follow the four makers, because it reads these constants as the module loads.
 */
const makers = new Map<string, (instance: WebElementInstance) => Source>([
  ['static', from_lines],
  ['dynamic', from_list],
  ['geographic_places', from_places],
  ['algolia_search', from_index],
]);
