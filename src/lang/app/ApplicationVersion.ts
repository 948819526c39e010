/*
 * Gives typed access to one version of an app's definition. Lookups by id or name find a spot in
 * the JSON tree under `this.json` and wrap it with a factory from the nodes module, so a returned
 * node may stand for something the app does not contain; by_id() checks existence first. Name
 * lookups for pages, views and reusable elements go through tables that derived() reads. For OAuth
 * providers and user calls, the find_ methods work the answer out from the installed plugins,
 * while the get_ methods read it from such a table.
 */
import { STATIC_TYPE_PREFIX } from '@/constants/app_json';
import { SECURABLE_PREFIX } from '@/constants/builtin_fields';
import { PLUGIN_SEPARATOR } from '@/constants/plugin';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import type { CustomDefinition } from '@/lang/elements/CustomDefinition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { GlobalElement } from '@/lang/elements/GlobalElement';
import type { Page } from '@/lang/elements/Page';
import type { Style } from '@/lang/elements/Style';
import type { Expression } from '@/lang/expressions/Expression';
import { is_custom_type, is_option_set } from '@/lang/ktype_ids';
import {
  create,
  type EnhancedArray,
  filter_array,
  is,
  type NodeFilter,
  new_action,
  new_element,
  new_event,
  new_workflow_item,
} from '@/lang/nodes';
import type { OptionSet } from '@/lang/option_sets/OptionSet';
import type { CustomType } from '@/lang/types/CustomType';
import type { SecurableType } from '@/lang/types/SecurableType';
import { STATIC_TYPE_NAMES } from '@/lang/types/StaticType';
import { type FakeType, SPECIAL_TYPES } from '@/lang/types/special_types';
import type { Action } from '@/lang/workflow/Action';
import type { API } from '@/lang/workflow/API';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { from_plugins } from '@/services/shared/plugin_getter';
import { cached } from '@/u/shared/cached';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { own } from '@/u/shared/k_object';
import { is_edit_mode, is_plugin_edit_mode, on_server } from '@/u/shared/run_environment';
import { AppOperations } from './AppOperations';

type Id = string | null | undefined;

/** Makes a name comparable with those of the app. */
interface NameOptions {
  sanitize_name_fn?: (name: string) => string;
}
/** Where the server found a page or view. */
interface PlaceOfRoot {
  id: string;
  _path: string;
}

/** One version of the app's definition: the way to everything in it. */
export class ApplicationVersion extends AppOperations {
  static override lang_constructor = 'ApplicationVersion';

  /**
   * Filled by style() on first request, one node per name, so repeated calls for a name share the
   * same object.
   */
  private readonly _styles_cache = new Map<string, Style>();

  // Pages, views, reusable and global elements

  /** A page or a mobile view. */
  page(id: Id): Page | null {
    if (!id) return null;
    const json = this.json.by_id(id);
    // The same node at each call, since it keeps what has been worked out.
    const known = new_element(json);
    // An id whose node is not a Page still gets a Page wrapper here, so a result other than null
    // does not prove that the id belongs to a page.
    return is(known, 'Page') ? (known as Page) : create('Page', json);
  }
  get_page_by_name(name: string, options?: NameOptions): Page | null {
    const page = this.find_page('PageByName', name, options);
    // The fallback to mobile views needs edit mode as well as a mobile app; elsewhere a name
    // without a page gives null even if a view has it.
    const may_be_view = !page && is_edit_mode() && this.has_mobile_app();
    return may_be_view ? this.get_mobile_view_by_name(name, options) : page;
  }
  get_mobile_view_by_name(name: string, options?: NameOptions): Page | null {
    return this.find_page('MobileViewByName', name, options);
  }
  private find_page(table: string, name: string, options: NameOptions = {}): Page | null {
    if (!name) return null;
    const places: Record<string, PlaceOfRoot> = this.derived(table);
    // An exact match wins over one that is equal only after sanitizing. The own() lookup keeps a
    // name such as "constructor" from hitting a member that plain objects inherit.
    const place = own(places, name) ?? find_alike(places, name, options);
    // The table stores the path next to the id, so the node is reached by path and needs no lookup
    // by id.
    return place ? create('Page', this.json.by_path(place._path)) : null;
  }
  custom_definition(id: Id): CustomDefinition | null {
    return id ? create('CustomDefinition', this.json.by_id(id)) : null;
  }
  custom_definitions(filter?: NodeFilter): EnhancedArray<CustomDefinition> {
    return this.roots_of('element_definitions', (json) => create('CustomDefinition', json), filter);
  }
  get_custom_by_name(name: string): CustomDefinition | null {
    const table: Record<string, { id: string }> = this.derived('CustomByNameV2');
    // An unknown name gives an undefined id, which custom_definition() turns into null.
    return this.custom_definition(own(table, name)?.id);
  }
  global_elements(filter?: NodeFilter): EnhancedArray<GlobalElement> {
    return this.roots_of('global_elements', (json) => create('GlobalElement', json), filter);
  }
  /**
   * Shared by the lists of pages, views, reusable and global elements: it takes the children
   * stored under one top-level place, wraps them, then filters the wrapped nodes.
   */
  private roots_of<T>(
    place: string,
    make: (json: JSONNode) => T,
    filter?: NodeFilter,
  ): EnhancedArray<T> {
    // Children without an id are dropped before wrapping, so `make` and the caller's filter never
    // see them.
    const stored = this.json
      .child(place)
      .children()
      .filter((json) => json.child('id').exists());
    return filter_array(filter, stored.map(make));
  }

  // Whatever has an id

  /** An element, or a style as an element; it does not exist when the app has none of that id. */
  element(id: Id): GenericElement | null {
    if (!id) return null;
    const json = this.json.by_id(id);
    // On the server these four parts are requested before the element is made from the node.
    if (on_server()) {
      for (const name of ['type', 'id', 'properties', 'custom_states']) {
        json.child(name).ensure_loading();
      }
    }
    // Styles sit directly under "styles" and are found by id like elements; the extra argument
    // tells new_element() that it is dealing with one.
    return json.parent()?.path() === 'styles' ? new_element(json, true) : new_element(json);
  }
  workflow_item(id: Id): GenericEvent | Action | null {
    return id ? new_workflow_item(this.json.by_id(id)) : null;
  }
  event(id: Id): GenericEvent | null {
    return id ? new_event(this.json.by_id(id)) : null;
  }
  action(id: Id): Action | null {
    return id ? new_action(this.json.by_id(id)) : null;
  }
  /** Null for an id that is not in the app. */
  by_id(id: Id): GenericEvent | Action | GenericElement | null {
    const json = id ? this.json.by_id(id) : null;
    // This check is what separates by_id() from element() and workflow_item(), which wrap the node
    // without asking whether it exists.
    if (!json?.exists()) return null;
    return is_workflow_item(json) ? this.workflow_item(id) : this.element(id);
  }

  // Data types, option sets, styles

  custom_type(name: Id): CustomType | null {
    if (!name) return null;
    // Ids of value types are refused with an error instead of being looked up, since under
    // user_types they would just yield a type that does not exist.
    if (is_custom_type(name)) {
      throw new UnexpectedError(
        `This is a value id, not a custom type: ${name}.  Please do values.get(id).custom_type() instead.`,
      );
    }
    if (name.startsWith(SECURABLE_PREFIX)) {
      // The name starts with the prefix, so splitting gives an empty first piece, then plugin and
      // type: prefix + "crm" + prefix + "lead" becomes "", "crm", "lead". Any further piece is
      // ignored.
      const [, plugin = '', type = ''] = name.split(SECURABLE_PREFIX);
      return this.securable_type(plugin, type);
    }
    return name.startsWith(STATIC_TYPE_PREFIX)
      ? create('StaticType', name.slice(STATIC_TYPE_PREFIX.length))
      : create('CustomType', this.json.child('user_types').child(name));
  }
  /** A data type that a plugin contributes. */
  securable_type(plugin: string, type: string): SecurableType {
    // Rebuilds the key in the form that custom_type() takes apart; the two must stay in step.
    const key = SECURABLE_PREFIX + plugin + SECURABLE_PREFIX + type;
    return create('SecurableType', plugin, type, this.json.child('user_types').child(key));
  }
  custom_types(
    filter?: NodeFilter,
    with_special = false,
    skip_deleted = false,
  ): EnhancedArray<CustomType | FakeType> {
    const stored = this.json.child('user_types');
    // The names are read on the next steps, so loading is requested before child_names() is
    // called.
    stored.ensure_loading();
    // Leaves out plugin types, and "user" as well because it is added back by hand: it comes after
    // the author's types and is listed even when nothing is stored for it.
    const is_authors = (name: string) => name !== 'user' && !name.startsWith(SECURABLE_PREFIX);
    // On the server static types are listed for any app, in other places only for an app with a
    // mobile part.
    const has_static = on_server() || this.has_mobile_app();
    const types: Array<CustomType | FakeType> = [
      ...[...stored.child_names().filter(is_authors), 'user'].map((name) =>
        create('CustomType', stored.child(name)),
      ),
      ...(with_special ? SPECIAL_TYPES : []),
      ...(has_static ? STATIC_TYPE_NAMES.map((name) => create('StaticType', name)) : []),
    ];
    // Deleted types go first, so with skip_deleted the caller's filter is not run on them.
    return filter_array(filter, skip_deleted ? types.filter((type) => !type.deleted()) : types);
  }
  option_set(name: Id): OptionSet | null {
    if (!name) return null;
    if (is_option_set(name)) {
      throw new UnexpectedError(`This is a value id, not a custom option set: ${name}.`);
    }
    return create('OptionSet', this.json.child('option_sets').child(name));
  }
  option_sets(filter?: NodeFilter, skip_deleted = false): EnhancedArray<OptionSet> {
    const stored = this.json.child('option_sets').children();
    const sets = stored.map((json) => create('OptionSet', json));
    return filter_array(filter, skip_deleted ? sets.filter((set) => !set.deleted()) : sets);
  }
  /** It does not exist when the app has no style of that name. */
  style(name: string): Style {
    // A style that is missing is cached too: the node is made from its place in the tree, whether
    // or not anything is stored there.
    return get_or_make(this._styles_cache, name, () =>
      create('Style', this.json.child('styles').child(name)),
    );
  }
  get_style_default(element_type: string): string | undefined {
    return own(this.get_public_setting('default_styles'), element_type);
  }

  // Plugins and what they provide

  /** From plugin id to installed version; true marks a plugin that the platform builds in. */
  get_plugin_versions(): Record<string, string | boolean> {
    return this.get_public_setting('plugins') ?? {};
  }
  get_plugin_version(id: string): AuthorValue {
    // Reads the entry of one plugin through its path, without fetching the whole table as
    // get_plugin_versions() does.
    return this.json.child_by_path('settings.client_safe.plugins').child(id).get();
  }
  has_plugin(id: string): boolean {
    // A missing, false or empty version counts as not installed.
    return !!this.get_plugin_version(id);
  }
  list_plugins(): string[] {
    // Takes the keys as they are, so a plugin whose stored version is false is listed here
    // although has_plugin() denies it.
    return Object.keys(this.get_plugin_versions());
  }
  private from_installed(read: (plugin: AuthorValue, id: string) => string[]): string[] {
    // Entries with a falsy version are removed before any plugin is asked; `true` for a built-in
    // one passes.
    const versions = Object.entries(this.get_plugin_versions()).filter(([, version]) => version);
    return from_plugins(Object.fromEntries(versions), read);
  }
  find_oauth_providers(): string[] {
    // A plugin that is absent or provides no OAuth contributes an empty list, so `read` always
    // returns an array.
    return this.from_installed((plugin) =>
      plugin?.is_oauth_provider() ? (plugin.get_oauth_providers_simple() ?? []) : [],
    );
  }
  get_oauth_providers(): string[] {
    return this.derived('OAuthProviders') ?? [];
  }
  find_user_calls(): string[] {
    // The plugin id is put in front of the call's name, which keeps equal names from two plugins
    // apart.
    return this.from_installed((plugin, id) =>
      (plugin?.get_user_calls() ?? []).map((name: string) => id + PLUGIN_SEPARATOR + name),
    );
  }
  get_user_calls(): string[] {
    // In plugin edit mode the table is not read at all.
    return is_plugin_edit_mode() ? [] : this.derived('UserCalls');
  }

  /** In every page, view, reusable element, backend workflow and privacy role, in this order. */
  find_expressions(filter?: NodeFilter): Expression[] {
    const roots: AuthorValue[] = [
      ...this.pages(),
      ...this.custom_definitions(),
      this.api(),
      ...this.custom_types().flatMap((type) => type.privacy_roles()),
    ];
    return roots.flatMap((root) => root.find_expressions(filter));
  }
  /** Mobile views too. */
  pages(filter?: NodeFilter): EnhancedArray<Page> {
    // The filter waits until both lists are joined, so it runs once over pages followed by views.
    const roots = ['pages', 'mobile_views'].flatMap((place) =>
      this.roots_of(place, (json) => create('Page', json)).to_array(),
    );
    return filter_array(filter, roots);
  }
  /** The root of the backend workflows. */
  api(): API {
    return create('API', this.json.child('api'));
  }

  /** What the server worked out from the definition and shipped with it. */
  private derived(name: string): AuthorValue {
    const result = or_throw().derived(name);
    // The app is set before content() is read; keep this order.
    result.set_app(this);
    return result.content();
  }

  /**
   * Replaces the method on the prototype with its cached form once, when the class is defined, so
   * all instances go through the wrapper.
   */
  static {
    const { prototype } = ApplicationVersion;
    prototype.get_user_calls = cached({ type: 'autorun' })(
      'get_user_calls',
      prototype.get_user_calls,
    );
  }
}

function find_alike<T>(
  by_name: Record<string, T>,
  name: string,
  { sanitize_name_fn: sanitize }: NameOptions,
): T | undefined {
  if (!sanitize) return undefined;
  const wanted = sanitize(name);
  // Stored names are sanitized as well, so "My Page" is found for "my_page" if both reduce to the
  // same text. With several matches the first in table order wins.
  return Object.entries(by_name).find(([key]) => sanitize(key) === wanted)?.[1];
}

function is_workflow_item(json: JSONNode): boolean {
  const parent = json.parent();
  // An item lies directly in "workflows", "actions" or "api", or one level deeper below "actions";
  // by_id() treats anything else as an element.
  return (
    ['workflows', 'actions', 'api'].includes(parent?.name() ?? '') ||
    parent?.parent()?.name() === 'actions'
  );
}
