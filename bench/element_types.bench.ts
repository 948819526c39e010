/*
 * Measures elements of the real registered types: showing 1,000 list items, and reading all
 * properties of 1,000 groups for the first time. Both rows start from open(), which builds a page
 * of equal groups. show() makes, registers, fills and ends instances, and its contestants differ
 * only in the element each instance gets. The property row is set against plainly merged records.
 * prepare() runs before anything is imported dynamically.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Bench } from './bench.ts';
import { prepare, settle } from './timers.ts';

prepare();

const COUNT = 1000;

const stored = { bgcolor: '#FFF', container_layout: 'column', order: 3, row_gap: 8, use_gap: true };

async function open() {
  const { open_view } = await import('../test/world.ts');
  await import('@/core/core_elements');
  const { registered_elements } = await import(
    '@/core/core_elements/core_elements_utilities/element_registry'
  );
  const group = (at: number) => ({ id: `g${at}`, type: 'Group', properties: stored });
  const elements = Object.fromEntries(
    Array.from({ length: COUNT }, (_, at) => [`g${at}`, group(at)]),
  );
  const { Group, Page, Text } = registered_elements;
  const definitions = { 'Element:Page': Page, 'Element:Group': Group, 'Element:Text': Text };
  const page = open_view(elements, { definitions, lib: { kestro_version: () => 30 } });
  // Were Group not registered, there would be no names, and the property row would read nothing.
  return { page, fields: Group?.field_names ?? {} };
}

/** Shows so many instances below the first group, each with a thing, and reads a property of each. */
async function show(
  make_element: (template: ElementInstance) => Promise<(at: number) => GenericElement>,
) {
  const { page } = await open();
  // The first two groups get roles: one is the parent under which the items are registered, the
  // other the template they repeat.
  const [list, template] = page.children as [ElementInstance, ElementInstance];
  const { ElementInstance: Instance } = await import('@/core/element_instance');
  const { evaluate_property } = await import('@/lang/evaluation/element_eval');
  const element_of = await make_element(template);
  // A thing needs no more than an id here. The things are made once and shared by all runs.
  const things = Array.from({ length: COUNT }, (_, at) => ({ _id: () => `thing${at}` }));
  return () => {
    const shown = things.map((thing, at) => {
      // Each instance is registered below the list and given its thing before the property is
      // read, so the evaluation meets it in its place.
      const instance = new Instance(element_of(at), 'run');
      instance.register_self(list);
      instance.message('set_group_data', thing);
      evaluate_property(instance, 'bgcolor');
      return instance;
    });
    // Ending the instances leaves the list as it was. Otherwise each run would add another 1,000
    // to it and later runs would measure a longer list.
    for (const instance of shown) instance.destroy();
    settle();
  };
}

const bench: Bench = {
  'showing 1,000 items in the cells of a list': {
    kestro: () =>
      show(async (template) => {
        const { GroupItem } = await import('@/core/core_elements/shared/group_item_node');
        // Every item gets a node of its own, whereas the contestant below gives the template's
        // element to all. The difference between the two is the price of these nodes.
        return (at) => new GroupItem(template, 0, at, template);
      }),
    'as many instances of the repeated group': () =>
      show(
        async ({ element }) =>
          () =>
            element,
      ),
  },
  'all properties of 1,000 groups, read for the first time': {
    async kestro() {
      const { page, fields } = await open();
      const { evaluate_property } = await import('@/lang/evaluation/element_eval');
      const { Element } = await import('@/lang/elements/Element');
      const names = Object.keys(fields).filter((name) => name !== 'width' && name !== 'height');
      const places = page.element.json.child('elements').children();
      const [any] = page.children;
      return () => {
        let count = 0;
        for (const json of places) {
          // Whatever is known of an element is known by its node.
          const instance = Object.assign(Object.create(any ?? null), {
            element: new Element(json),
          });
          for (const name of names) if (evaluate_property(instance, name) !== null) count += 1;
        }
        return count;
      };
    },
    async 'defaults and stored ones spread into one record'() {
      const { fields } = await open();
      const names = Object.keys(fields);
      // A field without a default gives undefined, which differs from null and so is counted
      // below.
      const defaults = Object.fromEntries(names.map((name) => [name, fields[name]?.default]));
      return () => {
        let count = 0;
        for (let at = 0; at < COUNT; at++) {
          // Stored values come last and therefore win over defaults, whatever the default of
          // row_gap: 8 remains.
          const values: Record<string, unknown> = { ...defaults, ...stored };
          for (const name of names) if (values[name] !== null) count += 1;
        }
        return count;
      };
    },
  },
};
export default bench;
