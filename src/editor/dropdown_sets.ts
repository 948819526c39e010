/*
 * Gathers what the editor's dropdowns offer: types, fields, custom states, options, login
 * services, API calls and file storage. The functions hand DropdownContents a function that
 * collects the items, so a list is put together when it is read and not when the contents are
 * made. Entries for making something new call the editor host or one of two callbacks that the
 * page registers in this module. Until such a callback is registered, the entries that need it do
 * nothing.
 */
import {
  ALL_DB_FIELDS,
  DYNAMIC_SORTING_FIELD,
  RANDOM_SORTING,
  UNIQUE_ID,
  UNSORTED,
} from '@/constants/special_keys';
import { sort_options_fn } from '@/core/core_ktypes/providers/option_utilities';
import { custom_id_to_name } from '@/lang/app/name_maps';
import { appquery } from '@/lang/appquery';
import type { DropdownItem } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { is_custom_type, is_option_set, is_static_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { ALL_OPTIONS } from '@/lang/option_sets/all_options';
import type { OptionSet } from '@/lang/option_sets/OptionSet';
import type { CustomType } from '@/lang/types/CustomType';
import { traceSpan } from '@/monitoring/apm';
import { get_api_calls, get_ktype_ids } from '@/services';
import { get_app_plugins } from '@/services/shared/plugin_getter';
import { run_once } from '@/u/shared/async/autorun';
import { AUTORUN, standalone } from '@/u/shared/cached';
import { is_plugin_edit_mode } from '@/u/shared/run_environment';
import { css } from './css';
import {
  type CreationCallback,
  DropdownContents,
  type NewOptionAccelerator,
  sort_by_display,
} from './dropdown_contents';
import { type DialogCallback, editor_lib } from './host';

/* What the dropdowns of the editor's property panels offer. */

const to_item = (type: KtypeObject): DropdownItem => ({
  display: type.display() ?? '',
  value: type.id(),
});
/**
 * map has made a new array, so sorting in place leaves the caller's list of types as it was.
 */
const by_display = (types: KtypeObject[]) => types.map(to_item).sort(sort_by_display);
const is_storable = (type: KtypeObject) => type.storable();

/**
 * The user type is left out because data_types lists it. The rest keeps the order of the type
 * list.
 */
const basic_types = (): DropdownItem[] =>
  ktypes
    .list()
    .filter((type) => type.storable() && type.id() !== 'user')
    .map(to_item);
/**
 * The user type stays ahead of the sorted ones, as in User, Book, Poem.
 */
const data_types = () => [to_item(ktypes.get('user')), ...by_display(ktypes.list('custom'))];
/**
 * An option set without a display would be a blank row, so it is dropped.
 */
const option_sets = () => by_display(ktypes.list('option').filter((type) => type.display()));
/** While a plugin is made, its own types aren't there yet, and others' would bind it to them. */
const storable_api_types = () =>
  is_plugin_edit_mode() ? [] : by_display(ktypes.list('api').filter(is_storable));
/**
 * Unlike storable_api_types, this doesn't ask whether a type can be stored, and it starts from the
 * ids that the services give.
 */
const plugin_types = standalone({ type: AUTORUN }, () =>
  is_plugin_edit_mode()
    ? []
    : traceSpan('get_plugin_types', {}, () =>
        by_display(get_ktype_ids().map((id) => ktypes.get(id))),
      ),
);

/**
 * A stored id need not be among the choices. list.custom.book, for instance, is in no section, and
 * its text comes from the literal lookup.
 */
const type_contents = (list: () => Record<string, DropdownItem[]>) =>
  DropdownContents.multi_section(list, {
    show_sections: true,
    get_display_for_literal: ktypes.get_display_for_ktype,
  });

/** What a list or a container can hold. */
export const displayableInListKtypes = (): DropdownContents =>
  type_contents(() => ({
    'Option Sets': option_sets(),
    'Data Types': data_types(),
    'Basic Types': basic_types(),
    'Plugin Types': plugin_types(),
  }));

/** What a field can hold. */
export const allowableKtypes = (): DropdownContents =>
  type_contents(() => ({
    'Option Sets': option_sets(),
    'Data Types': data_types(),
    'Basic Types': basic_types(),
    'Plugin Types': storable_api_types(),
  }));

export const customTypes = (): DropdownContents =>
  type_contents(() => ({ 'Data Types': data_types() }));

/**
 * Keeps the ids of a group as a set, so that a filter looks each item up and doesn't search the
 * whole list for it.
 */
const values_of = (list: () => DropdownItem[]) =>
  standalone({ type: AUTORUN }, () => new Set(list().map((item) => item.value)));
const plugin_values = values_of(() => plugin_types());
const basic_values = values_of(basic_types);
const api_values = values_of(storable_api_types);

/** Tests that keep the types of a group out of a dropdown. */
export const filters = () => {
  // Turns a test for belonging to a group into a test for keeping an item: what belongs is
  // dropped.
  const unless =
    (is_of_group: (value: string) => boolean) =>
    ({ value }: DropdownItem): boolean =>
      !is_of_group(value);
  // Groups may overlap, so one item can fail several of these. A plugin type that can be stored
  // falls under no_plugins and no_api, and date_range under no_primitives and no_ranges.
  return {
    no_plugins: unless((id) => plugin_values().has(id)),
    no_primitives: unless((id) => basic_values().has(id)),
    no_data_types: unless((id) => id === 'user' || is_custom_type(id)),
    no_api: unless((id) => api_values().has(id)),
    no_option_sets: unless(is_option_set),
    no_ranges: unless((id) => id === 'date_range' || id === 'number_range'),
    no_readonly: unless(is_static_type),
  };
};

/** Tells the dropdown what a dialog has made. */
const when_made =
  (callback: CreationCallback): DialogCallback =>
  (error, made) => {
    // After an error the callback isn't called at all, not even with false.
    if (!error) callback(true, made);
  };

interface FieldOptions {
  /** The data type whose fields are offered. */
  ktype_name: string | KtypeObject;
  /**
   * Null or nothing counts as readable.
   */
  field_kind?: 'builtins' | 'public_searchable' | 'writeable' | 'readable' | null;
  /**
   * Adds its entry whatever the type is. The entries for Stripe, the confirmed email and the
   * password need the user type as well as their switch.
   */
  add_email_field_for_user_type?: boolean;
  add_stripe_customer_id?: boolean;
  add_unique_id?: boolean;
  include_all_fields?: boolean;
  add_email_confirmed_field_for_user?: boolean;
  add_pw?: boolean;
  show_random_sort_option?: boolean;
  show_dynamic_sort_option?: boolean;
  disable_accelerator?: boolean;
}

/**
 * builtins and public_searchable are two names for the same list.
 */
const fields_of_kind: Record<string, (type: CustomType) => DropdownItem[]> = {
  builtins: (type) => type.public_searchable_fields(true),
  public_searchable: (type) => type.public_searchable_fields(true),
  writeable: (type) => type.writeable_fields(),
  readable: (type) => type.readable_fields(),
};

/**
 * The fields are collected at each read, but whether a new one can be made is settled once, in
 * this call. That takes the kind writeable, no disable_accelerator, and a data type that isn't
 * marked not_writeable.
 */
export function custom_fields(options: FieldOptions): DropdownContents {
  const { ktype_name, field_kind } = options;
  const id = typeof ktype_name === 'string' ? ktype_name : ktype_name.id();
  const get_type = (): CustomType | null => ktypes.get(id).custom_type();
  const contents = DropdownContents.no_sections(() => {
    const type = get_type();
    // A type that is no data type, such as text, has no fields. The special entries are still
    // added around the empty list.
    const fields = type ? (fields_of_kind[field_kind ?? 'readable']?.(type) ?? []) : [];
    return with_special_fields(fields, options, id === 'user');
  });

  const type = get_type();
  const can_add = field_kind === 'writeable' && options.disable_accelerator !== true;
  if (!can_add || !type || type.not_writeable) return contents;
  return contents.with_options({
    new_option_accelerator: {
      display: 'Create a new field...',
      hide_dropdown: true,
      onClick: (callback) =>
        editor_lib().design_tab.show_new_field_dialog(
          { elements: [], type: id, is_message: false, source: 'custom_fields' },
          when_made(callback),
        ),
    },
  });
}

/** Around the fields, what may stand in place of one; it is listed only where it is asked for. */
function with_special_fields(
  fields: DropdownItem[],
  options: FieldOptions,
  is_user: boolean,
): DropdownItem[] {
  // Makes the entry even when it is hidden, because its value is needed below to filter the
  // fields.
  const special = (
    is_shown: boolean | undefined,
    display: string,
    value: string,
    documentation_id?: string,
  ) => ({ is_shown: is_shown === true, item: { display, value, documentation_id } });
  const first = special(
    options.add_email_field_for_user_type,
    'email',
    'email',
    'Documentation.Data.Messages.User.email',
  );
  const last = [
    special(is_user && options.add_stripe_customer_id, 'Stripe Customer ID', 'StripeCustomerID'),
    special(
      is_user && options.add_email_confirmed_field_for_user,
      'email confirmed',
      'email_confirmed',
      'Documentation.Data.Messages.User.email_confirmed',
    ),
    special(is_user && options.add_pw, 'password', 'password'),
    special(
      options.include_all_fields,
      'Any field',
      ALL_DB_FIELDS,
      'Documentation.Data.SearchOperator.AnyField',
    ),
    special(
      options.add_unique_id,
      'unique id',
      UNIQUE_ID,
      'Documentation.Data.Messages.CustomType._id',
    ),
    special(
      options.show_dynamic_sort_option,
      'Change which field...',
      DYNAMIC_SORTING_FIELD,
      'Documentation.Data.SearchOperator.sort_field.use_dynamic_sort_field',
    ),
    special(options.show_random_sort_option, 'Random sorting', RANDOM_SORTING),
    special(options.show_random_sort_option, 'Unsorted', UNSORTED),
  ];
  // Holds the values of hidden entries too. A field whose value is email is therefore taken out of
  // the middle in any case: it shows once, at the top, when its switch is on, and not at all when
  // it is off.
  const names = new Set([first, ...last].map(({ item }) => item.value));
  const shown = (entries: typeof last) =>
    entries.filter(({ is_shown }) => is_shown).map(({ item }) => item);
  return [...shown([first]), ...fields.filter(({ value }) => !names.has(value)), ...shown(last)];
}

/**
 * The element is looked up again at each read, so the list follows states that are added or
 * deleted. The entry for a new state is chosen once, from the element as it is during this call.
 */
export function custom_states(element_id: string): DropdownContents {
  const element = () => appquery.element(element_id);
  const states = () => element()?.element_custom_states().to_array() ?? [];
  // sort returns new contents with the same options, so is_legal and the entry for a new state are
  // still there afterwards.
  return DropdownContents.no_sections(
    () =>
      states().map((state) => ({
        display: state.display() ?? '',
        value: state.name(),
        delete_fn: () => editor_lib().design_tab.show_delete_state_dialog(state),
      })),
    {
      // A stored name stays legal only as long as some state of the element has it.
      is_legal: (value) => states().some((state) => state.name() === value),
      new_option_accelerator: new_state_accelerator(element()),
    },
  ).sort(sort_by_display);
}

/** Seconds that the name of a reusable element may take to load. */
const NAME_TIMEOUT = 30;

/**
 * Without an existing element there is no entry. A CustomElement gets one that leads to its
 * definition, and every other element gets one that opens the dialog for a new state.
 */
function new_state_accelerator(element: GenericElement | null): NewOptionAccelerator | undefined {
  if (!element?.exists()) return undefined;
  if (element.type() === 'CustomElement') {
    return {
      display: 'Go to the Reusable Element to add a custom state',
      hide_dropdown: true,
      // The callback is left out because nothing is made here: the author only goes to another
      // place.
      onClick: () => open_reusable(element.get_static_property('custom_id')),
    };
  }
  return {
    display: 'Create a new custom state...',
    hide_dropdown: true,
    documentation_id: 'Documentation.Elements.GeneralConcepts.States.CustomStates',
    onClick: (callback) =>
      editor_lib().design_tab.show_new_state_dialog(
        { elements: [], element, is_message: false },
        when_made(callback),
      ),
  };
}

/**
 * Looks the name up through run_once, so the switch happens in its callback and may come after
 * this function has returned.
 */
function open_reusable(id: string): void {
  run_once(
    NAME_TIMEOUT,
    () => custom_id_to_name(id),
    (_error, name) => {
      // The error itself isn't looked at. Without a name the host gets an empty text, and the
      // click below still follows.
      editor_lib().switch_to_reusable(name ?? '');
      // Nothing is clicked where css has no selector for the tab or the page has no such element.
      if (css.VISUAL_TAB) document.querySelector<HTMLElement>(css.VISUAL_TAB)?.click();
    },
  );
}

/**
 * All three sections are there in every case, and one that isn't allowed is empty. The chosen
 * value is null for none, ALL_OPTIONS for all, or else the name of an option.
 */
export function option_values(
  option_set: OptionSet | string,
  all_allowed = false,
  empty_allowed = false,
): DropdownContents {
  // An id is looked up again at each read, while a given OptionSet is used as it is.
  const set = (): OptionSet =>
    typeof option_set === 'string' ? ktypes.get(option_set).option_set() : option_set;
  // filter makes a new array before sort runs, so the array that values() returned keeps its
  // order.
  return DropdownContents.multi_section(() => ({
    Empty: empty_allowed ? [{ display: '(none)', value: null }] : [],
    All: all_allowed ? [{ display: 'All options', value: ALL_OPTIONS }] : [],
    Options: set()
      .values()
      .filter((option) => !option.deleted())
      .sort(sort_options_fn)
      .map((option) => ({ display: option.display() ?? '', value: option.name() })),
  }));
}

/** Opens the panel where authors install plugins of the types. */
type AddPlugin = (request: { types: string[] }) => void;

/**
 * Shared by all entries that add plugins, and read when one is clicked. Contents made before the
 * registration therefore work after it, and a later registration replaces the earlier one.
 */
let add_plugin: AddPlugin | undefined;

/** The editor's page tells how plugins are added. */
export function registerAddPlugin(callback: AddPlugin): void {
  add_plugin = callback;
}

const plugin_accelerator = (display: string, type: string): NewOptionAccelerator => ({
  display,
  hide_dropdown: true,
  onClick: () => add_plugin?.({ types: [type] }),
});

type Provider = string | { id?: string; display?: string };

/** The services with which an app's users can log in. */
export const oauth_providers = (): DropdownContents =>
  DropdownContents.no_sections(
    () =>
      get_app_plugins().flatMap((plugin) => {
        // A plugin may be missing here. It then counts as having no providers, so its display is
        // never asked for.
        const providers: Provider[] = plugin?.get_oauth_providers() ?? [];
        // One plugin can give several rows, and flatMap drops the empty arrays. From waves, { id:
        // 'waves-x', display: 'Another' } and { id: 'nameless' } come two rows, since the last has
        // no display.
        return providers.flatMap((provider) => {
          if (typeof provider === 'string') return { display: plugin.display(), value: provider };
          const { id, display } = provider;
          return id && display ? { display, value: id } : [];
        });
      }),
    { new_option_accelerator: plugin_accelerator('Add more login services...', 'login service') },
  ).sort(sort_by_display);

/** Made by the platform for itself. */
const never_offered = ['interactions.get_mouse_data'];

/**
 * The stored value is the key of the call, such as waves.forecast. The list isn't sorted and keeps
 * the order in which the calls are given.
 */
export const api_list = (): DropdownContents =>
  DropdownContents.no_sections(
    () =>
      Object.entries(get_api_calls())
        .filter(([name]) => !never_offered.includes(name))
        .map(([name, call]) => ({ display: call.display(), value: name })),
    { new_option_accelerator: plugin_accelerator('Add more APIs...', 'api') },
  );

/**
 * The first entry is there in every app, ahead of the plugins. The filter drops missing plugins as
 * well, so map can read display and name without a test.
 */
export const file_storage_providers = (): DropdownContents =>
  DropdownContents.no_sections(() => [
    { display: 'Kestro Storage', value: 'kestro' },
    ...get_app_plugins()
      .filter((plugin) => plugin?.is_storage_provider())
      .map((plugin) => ({ display: plugin.display(), value: plugin.name })),
  ]);

/** The dialog for a new data type, once it is a part of the page. */
interface NewTypeDialog {
  show(on_created: CreationCallback): void;
}
/** Puts the dialog on the page. `on_removed` is called once it is gone again. */
export type MountNewTypeDialog = (on_removed: () => void) => NewTypeDialog;

/**
 * Read when the entry for a new type is clicked, so the page may register it after the entry was
 * made. Without it a click opens nothing.
 */
let mount_dialog: MountNewTypeDialog | undefined;

/** The editor's page gives the dialog, so that phones load none of it. */
export function registerNewTypeDialog(mount: MountNewTypeDialog): void {
  mount_dialog = mount;
}

/**
 * Each entry made by this function remembers a dialog of its own. hide_dropdown is left unset, so
 * the entry doesn't ask the dropdown to close.
 */
export function customTypeAccelerator(): NewOptionAccelerator {
  let dialog: NewTypeDialog | undefined;
  return {
    display: 'Create a new type...',
    onClick(callback) {
      // A dialog that is still on the page is used again and shown with the new callback. Once it
      // is removed, the variable is cleared, so the next click mounts another instead of showing
      // one that is gone.
      dialog ??= mount_dialog?.(() => {
        dialog = undefined;
      });
      dialog?.show(callback);
    },
  };
}
