/*
 * Pairs the name of each index with a function that works it out. Nothing is computed until
 * `content` is called, and no result is kept here, so every call asks the definition again.
 */
import { appquery } from '@/lang/appquery';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { shrink } from '@/lang/json/shrinks';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';

/* The indexes that an app is shipped with, worked out from the definition as it is being edited. */

const places = (collection: string): [name: string, json: JSONNode][] =>
  appquery
    .app()
    .json.child(collection)
    .children()
    .flatMap((json): [string, JSONNode][] => {
      // Entries without an id or with an empty name are left out, as the index could not lead to
      // them by name.
      const name = json.child('id').exists() && json.text('name');
      return name ? [[name, json]] : [];
    });

/**
 * Gives a function, so that the table below can be built before there is an app to read. Of two
 * entries with one name the later wins.
 */
const by_name = (collection: string) => () =>
  Object.fromEntries(
    places(collection).map(([name, json]) => [
      name,
      { id: json.id(), _path: `${shrink(collection)}.${json._name()}` },
    ]),
  );

const by_workflow_name = () =>
  Object.fromEntries(
    [...appquery.api().events()].flatMap((event: GenericEvent) => {
      const name: string | null = event.get_static_property('wf_name');
      return name ? [[name, event.id()]] : [];
    }),
  );

/**
 * Turns the fields of each type from a record into a list: { size: { display: 'Size' } } becomes
 * [{ name: 'size', display: 'Size' }]. A type without fields gets an empty list.
 */
const default_values = () => {
  const types: Record<string, { fields?: object }> = appquery.app().json.child('user_types').raw();
  return Object.fromEntries(
    Object.entries(types ?? {}).map(([type, { fields = {} }]) => [
      type,
      Object.entries(fields).map(([name, field]) => ({ name, ...field })),
    ]),
  );
};

const indexes: Record<string, () => unknown> = {
  PageByName: by_name('pages'),
  MobileViewByName: by_name('mobile_views'),
  CustomByNameV2: by_name('element_definitions'),
  APIWFByName: by_workflow_name,
  DefaultValues: default_values,
  OAuthProviders: () => appquery.find_oauth_providers(),
  UserCalls: () => appquery.find_user_calls(),
  AppFonts: () => [],
  PagePluginHeaders: () => [],
};

/** Takes the place of the shipped ones. */
export const derived = (name: string): AuthorValue => ({
  // An unknown name gives undefined and doesn't throw.
  content: () => indexes[name]?.(),
  set_app() {},
});
