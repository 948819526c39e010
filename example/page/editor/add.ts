import { LATEST_ELEMENT_VERSION, LATEST_RESPONSIVE_VERSION } from '@/constants/elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { EditedApp, EditedElement } from '@/editor/host';
import { BUILT_IN_INDEX, validate_custom_name, validate_page_name } from '@/lang/app/page_names';
import { appquery } from '@/lang/appquery';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import type { EditorNode } from '@/lang/editor_json/node';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { element_record } from '@/lang/mobile_views/element_records';
import { or_throw } from '@/lib';
import { from_app_plugins } from '@/services/shared/plugin_getter';
import { run_once } from '@/u/shared/async/autorun';
import { find_installed } from './installed.ts';

/** Seconds that ids may take to be there. */
export const TIMEOUT = 30;

export const make = (change: () => void): void =>
  void run_once(TIMEOUT, change, (error) => {
    if (error) throw error;
  });

export const edited_app = () => appquery.app() as EditedApp;

export type RootType = 'Page' | 'MobileView' | 'CustomDefinition';

/** The name as it may be used, or why its author has to think of another one. */
export function check_name(
  type: RootType,
  typed: string,
  id?: string,
): [problem: string | undefined, name: string] {
  const is_first = typed === BUILT_IN_INDEX && !appquery.get_page_by_name(BUILT_IN_INDEX);
  if (type === 'Page' && is_first) return [undefined, typed];
  if (type === 'CustomDefinition') return validate_custom_name(typed, id);
  return validate_page_name({ name: typed, page_id: id, skip_sanitize: type === 'MobileView' });
}

export const add_page = (name: string): void =>
  make(() => {
    const app = edited_app();
    const id = app.new_page(name);
    // Nobody places anything on this canvas: it would all lie in one corner.
    app.json.child('pages').child(id).child('properties').child('container_layout').set('column');
  });

/** Phones open the first one that is made. */
export const add_view = (name: string): void =>
  make(() => {
    const app = edited_app();
    const is_first = !app.get_public_setting('initial_mobile_view');
    const id = app.new_page(name, { type: 'MobileView' });
    if (is_first) app.set_setting(true, 'initial_mobile_view', id);
    // New elements take their icons from a set that the example's server has.
    if (!app.get_public_setting('default_icon_set')) {
      app.set_setting(true, 'default_icon_set', 'phosphor');
    }
    if (!app.has_mobile_app()) app.set_project_app_enabled('mobile', true);
  });

/** Phones begin with another view when theirs is gone. */
export const delete_root = (root: Root): void =>
  make(() => {
    const app = edited_app();
    if (app.get_public_setting('initial_mobile_view') === root.id()) {
      const others = app.pages().filter((one: Root) => one.is_mobile() && one.id() !== root.id());
      app.set_setting(true, 'initial_mobile_view', others[0]?.id() ?? null);
    }
    (root as unknown as EditedElement).delete();
  });

/** For pages, or for views when one is open. */
export const add_reusable = (name: string, is_for_views: boolean): void =>
  make(() => {
    const app = edited_app();
    const id = app.uid();
    const properties = {
      element_type: 'Group',
      container_layout: 'column',
      background_style: 'none',
      ...(is_for_views && { custom_element_platform: 'mobile' }),
      responsive_version: LATEST_RESPONSIVE_VERSION,
      element_version: LATEST_ELEMENT_VERSION,
    };
    const definition = { id, name, type: 'CustomDefinition', properties };
    app.json.child('element_definitions').child(id).set(definition);
  });

const place_of = (element: GenericElement): number =>
  Number(element.get_static_property('order')) || 0;

/** What it holds, as it stands there. */
export const elements_of = (holder: GenericElement): GenericElement[] =>
  holder
    .elements()
    .to_array()
    .sort((one, other) => place_of(one) - place_of(other));

/** Before the id of a reusable element. */
const REUSABLE = 'reusable ';

const reusables_for = (root: Root): [type: string, display: string][] =>
  appquery
    .custom_definitions()
    .filter((one: Root) => one.id() !== root.id() && one.is_mobile() === root.root_is_mobile())
    .map((one: Root) => [REUSABLE + one.id(), one.name() ?? '']);

/** Of one that the runtime has, or a plugin of the app. */
function definition_of(type: string): Partial<ElementDefinition> {
  const { load_plugin, plugin_prefixes } = or_throw();
  return load_plugin(`${plugin_prefixes.element}${type}`, true) ?? {};
}

const types_of_plugins = () => {
  find_installed();
  return from_app_plugins((plugin, plugin_id) =>
    Object.keys(plugin?.elements?.() ?? {}).map((name) => `${plugin_id}-${name}`),
  );
};

/** Only older apps have it, and no phone can draw it. */
const OUTDATED = 'GroupWithFocus';

/** Those that an author can place on the page or view. */
export const types_for = (root: Root): [type: string, display: string][] =>
  [...Object.keys(registered_elements), ...types_of_plugins()]
    .map((type) => [type, definition_of(type)] as const)
    .filter(([type, E]) => type !== OUTDATED && E.category && !E.is_pseudo && E.condition?.(root))
    .map(([type, E]): [string, string] => [type, E.display ?? type])
    .concat(reusables_for(root))
    .sort(([, a], [, b]) => a.localeCompare(b));

/** A page has no place for what only phones know, nor a reusable element for itself. */
export function can_hold(root: Root, { type, properties }: AuthorValue): boolean {
  if (type !== 'CustomElement') return !!definition_of(type).condition?.(root);
  return reusables_for(root).some(([name]) => name === REUSABLE + properties.custom_id);
}

/** On this canvas nobody draws it larger. */
function height_for_new(type: string): Record<string, AuthorValue> {
  const { can_fit_height, defaults, ...definition } = definition_of(type);
  const { properties_for_new = {}, updated_default_sizing } = definition;
  const is_as_tall_as_content = can_fit_height === true;
  const height =
    updated_default_sizing?.height ?? (is_as_tall_as_content ? undefined : defaults?.height);
  if (!height || properties_for_new.min_height_css) return { fit_height: true };
  return { single_height: true, min_height_css: `${height}px`, max_height_css: `${height}px` };
}

export const next_place = (parent: EditedElement): number => {
  const last = elements_of(parent).at(-1);
  return last ? place_of(last) + 1 : 0;
};

function place_reusable(parent: EditedElement, custom_id: string): void {
  const name = appquery.custom_definition(custom_id)?.name() ?? '';
  const properties = { custom_id, fit_height: true, order: next_place(parent) };
  const record = element_record('CustomElement', name, properties);
  parent.new_child_element(record.id, record);
}

export const add_element = (parent: EditedElement, type: string): void =>
  make(() => {
    if (type.startsWith(REUSABLE)) {
      place_reusable(parent, type.slice(REUSABLE.length));
      return;
    }
    const { display = type, properties_for_new, generate_default_children } = definition_of(type);
    const properties = Object.entries({ ...properties_for_new }).map(([name, value]) => [
      name,
      // Some are worked out for the place.
      value instanceof Function ? value(parent) : value,
    ]);
    const record = element_record(type, display, {
      ...height_for_new(type),
      ...Object.fromEntries(properties),
      order: next_place(parent),
    });
    const elements = generate_default_children?.(parent);
    parent.new_child_element(record.id, { ...record, ...(elements && { elements }) });
  });

/** A workflow that runs when somebody presses the element. */
export const add_workflow = (root: Root, element_id: string): void =>
  make(() => {
    const id = edited_app().uid();
    const event = { id, type: 'ButtonClicked', properties: { element_id }, actions: {} };
    root.json.child('workflows').child(id).set(event);
  });

/** Every app has it, whatever is stored. */
const USER = 'user';

/** By its name in lower case: "To do" is the type `todo`, and the next one of that name `todo2`. */
export const add_type = (display: string): void =>
  make(() => {
    const types = edited_app().json.child('user_types');
    const name = display.toLowerCase().replace(/\W/g, '') || 'type';
    let free = name;
    for (let count = 2; free === USER || types.child(free).exists(); count++) free = name + count;
    types.child(free).set({ display, fields: {} });
  });

const ROOTS = ['pages', 'mobile_views', 'element_definitions'];
const HOLD_OTHERS = ['elements', 'soft_deleted_elements', 'workflows', 'actions'];

const children = (json: JSONNode, place: string) => json.child(place).children();

function index(json: JSONNode): void {
  (json as EditorNode).register_indexer('id_to_path', (node) => {
    const id = node.id();
    return id ? [['id_to_path', id], node._path()] : null;
  });
}
function index_whole(json: JSONNode): void {
  index(json);
  for (const held of HOLD_OTHERS.flatMap((place) => children(json, place))) index_whole(held);
}

/** Keeps the index by which everything is found that has an id. Of what is not open nothing changes here. */
export function index_ids(open_root: Root | null | undefined): void {
  const { json } = appquery.app();
  for (const root of ROOTS.flatMap((place) => children(json, place))) index(root);
  for (const place of ['global_elements', 'api']) {
    for (const one of children(json, place)) index_whole(one);
  }
  if (open_root) index_whole(open_root.json);
}
