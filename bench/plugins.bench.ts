/*
 * Compares making and drawing 1,000 elements of a small plugin with doing the same for 1,000 plain
 * texts. Both sides open one page in advance. A round then makes, registers, evaluates and
 * destroys the elements one after another, and ends with a single settle() for the work they left
 * waiting.
 */
import type { Bench } from './bench.ts';
import { prepare, settle } from './timers.ts';

const CELLS = 1000;
/**
 * Returns the values it read instead of building views, so the time goes to handing over the
 * properties.
 */
const body = `{
  const { label, stars } = props;
  return [label, stars, props.kestro.is_visible];
}`;
const field = (name: string, value: string) => ({
  name,
  value,
  caption: name,
  editor: 'DynamicValue',
});

/** As a list does when it is scrolled: the elements are new, and each draws what it is given. */
async function plugin_cells() {
  prepare();
  await import('@/mobile/prelude');
  const { open_element } = await import('../test/plugins.ts');
  const { autorun } = await import('@/u/shared/async/autorun');
  const { page, element } = open_element(
    {
      display: 'Rating',
      platform_type: 'mobile',
      add_is_visible: true,
      property_applications: { Background: true, Border: true, BoxShadow: true, Font: true },
      fields: { label: field('label', 'text'), stars: field('stars', 'number') },
      code: { rn_component: { fn: `function(props) ${body}` } },
    },
    { lib: { current_user: () => null as never } },
    { label: 'Emma', stars: 4 },
  );
  const { E } = element.element;
  return () => {
    for (let cell = 0; cell < CELLS; cell++) {
      const one = page.make(element.element) as typeof element & {
        rn_component(kit: object): Draw;
      };
      // The element joins its page before anything is read from it.
      one.register_self(page);
      const draw = one.rn_component({});
      const context = E.get_context_object({ instance: one });
      // Properties are read inside autorun, as part of the reaction. It is destroyed before its
      // element, so no reaction outlives what it reads.
      const drawn = autorun(() => {
        const instance = E.get_instance_object(one);
        draw({ ...E.get_properties_object(one, {}), instance, context });
      });
      drawn.destroy();
      one.destroy();
    }
    settle();
  };
}
type Draw = (props: object) => unknown;

async function texts() {
  prepare();
  const { open_view } = await import('../test/world.ts');
  const { autorun } = await import('@/u/shared/async/autorun');
  const { evaluate_property } = await import('@/lang/evaluation/element_eval');
  const page = open_view({ text: { type: 'Text', properties: { text: 'Emma' } } });
  const [element] = page.children;
  // Without an element, the rounds below would have nothing to copy.
  if (!element) throw new Error('The view is empty');
  return () => {
    for (let cell = 0; cell < CELLS; cell++) {
      const one = page.make(element.element);
      one.register_self(page);
      // Only the text property is evaluated, with no component to draw.
      autorun(() => evaluate_property(one, 'text')).destroy();
      one.destroy();
    }
    settle();
  };
}

const bench: Bench = {
  'making and drawing the elements of a plugin in 1,000 cells': {
    kestro: plugin_cells,
    'as many texts': texts,
  },
};
export default bench;
