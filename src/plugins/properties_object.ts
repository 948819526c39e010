import { get_input_autobind_thing_field } from '@/core/core_elements/shared/inputs/auto_binding';
import type { ElementInstance } from '@/core/element_instance';
import type { PluginElementRecord } from '@/lang/contracts/plugin_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { ThirdPartyPluginWrapper } from '@/services/shared/ThirdPartyPluginWrapper';
import { get_or_make } from '@/u/shared/get_or_make';
import { is_edit_mode } from '@/u/shared/run_environment';
import { evaluate_for_code, type RecursionChecker } from './element_properties';
import { get_ktype } from './fields';
import { get_property_public_value, get_public_value } from './public_values';

export interface PropertiesOptions {
  recursion_checker?: RecursionChecker | false;
  /** For code that works out a size itself. */
  no_sizing_props?: boolean;
}

/** What code is given of its element: the plugin's own fields by name, all others as `kestro`. */
export function make_properties_object(
  { pv }: Pick<ThirdPartyPluginWrapper, 'pv'>,
  record: PluginElementRecord,
  instance: ElementInstance,
  { recursion_checker, no_sizing_props }: PropertiesOptions = {},
): Record<string, AuthorValue> {
  const evaluate = (name: string) => evaluate_for_code(instance, name, recursion_checker);
  const properties: Record<string, AuthorValue> = {};
  for (const [id, field] of Object.entries(record.fields ?? {})) {
    properties[field.name] = get_property_public_value(evaluate(id), instance, field);
  }
  const { support_autobinding, autobinding_value, autobinding_is_list } = record;
  if (support_autobinding && autobinding_value) {
    properties.autobinding = get_public_value(
      get_input_autobind_thing_field(instance),
      get_ktype(instance, autobinding_value, autobinding_is_list),
    );
  }

  const names = names_of_others(record, instance);
  const read = (name: string): AuthorValue =>
    no_sizing_props && (name === 'width' || name === 'height') ? 0 : evaluate(name);
  const { is_mobile_plugin } = instance.element.E;
  if (is_mobile_plugin) properties.kestro = new Proxy({}, new ReadWhenAsked(names, read));
  else {
    const as_functions = pv.kestro_props_as_functions && !is_edit_mode();
    const member = (name: string) => (as_functions ? once(() => read(name)) : read(name));
    properties.kestro = Object.fromEntries(Array.from(names, (name) => [name, member(name)]));
  }
  return properties;
}

/** By the record: they are the same for all elements of the type. */
const others = new WeakMap<PluginElementRecord, ReadonlySet<string>>();

function names_of_others(
  record: PluginElementRecord,
  { element }: ElementInstance,
): ReadonlySet<string> {
  return get_or_make(others, record, () => {
    const own = record.fields ?? {};
    const fields = Object.entries(element.E.field_names ?? {});
    const names = fields
      .filter(([name, field]) => !Object.hasOwn(own, name) && !field.only_edit_mode)
      .map(([name]) => (name === 'font_family' ? 'font_face' : name));
    return new Set(names.filter((name) => name !== 'font_weight'));
  });
}

function once<T>(read: () => T): () => T {
  let known: { value: T } | undefined;
  return () => {
    known ??= { value: read() };
    return known.value;
  };
}

/** A record whose members are worked out when they are read: an element has some 70, and code reads few. */
class ReadWhenAsked implements ProxyHandler<object> {
  private readonly names: ReadonlySet<string>;
  private readonly read: (name: string) => AuthorValue;

  constructor(names: ReadonlySet<string>, read: (name: string) => AuthorValue) {
    this.names = names;
    this.read = read;
  }
  has(_: object, name: string | symbol): boolean {
    return this.names.has(name as string);
  }
  get(_: object, name: string | symbol): AuthorValue {
    return this.names.has(name as string) ? this.read(name as string) : undefined;
  }
  ownKeys(): string[] {
    return [...this.names];
  }
  getOwnPropertyDescriptor(target: object, name: string | symbol): PropertyDescriptor | undefined {
    if (!this.has(target, name)) return undefined;
    return { value: this.get(target, name), enumerable: true, configurable: true };
  }
}
