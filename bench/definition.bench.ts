/*
 * Measures what it costs to open a stored app definition, to read a view or a style from it, and
 * to keep it in memory. Generated apps become JSON text, each contestant parses its own objects
 * from that, and read() walks the elements as drawing would. Expanding every key, a Map and
 * plainly parsed JSON serve as comparisons. The global window has to be set before the language
 * modules are imported, which is why they are awaited below it.
 */
import type { JSONNode, StoredJSON } from '@/lang/contracts/values';
import type { Style } from '@/lang/elements/Style';
import { ship } from '../example/app/ship.ts';
import { styles } from '../example/app/styles.ts';
import { generate } from '../example/generate.ts';
import type { Bench } from './bench.ts';

// Nodes remember their answers only where an app runs: say so before they load.
Object.assign(globalThis, { window: globalThis });
const { RuntimeJSON } = await import('@/lang/json');
const { expand_object } = await import('@/lang/json/shrinks');
const { make_run_app } = await import('@/lang/lang');

const app = (megabytes: number) => JSON.stringify(ship(generate(megabytes)).appjson);

const open = (stored: StoredJSON) => new RuntimeJSON(stored, null, null, null, 'example', 'live');

/** The first of the crowded views: 80 elements and more. */
const crowded = (root: JSONNode) => root.by_id('home_view_2');

/** What drawing a view reads: each element's type and the names and values of its properties. */
function read(element: JSONNode): number {
  // The element itself counts as one, so a group with three childless elements gives 4.
  let count = 1;
  element.child('type').get();
  for (const property of element.child('properties').children()) {
    property.name();
    property.get();
  }
  for (const child of element.child('elements').children()) count += read(child);
  return count;
}

const opening = (megabytes: number): Bench[string] => ({
  kestro() {
    const stored = JSON.parse(app(megabytes));
    // Parsing is done beforehand, but the root is new in each run. Were it kept, later runs would
    // find the answers its nodes remember, and the fewest milliseconds would be those of a second
    // reading.
    return () => read(crowded(open(stored)));
  },
  'all keys expanded first'() {
    const stored = JSON.parse(app(megabytes));
    return () => expand_object(stored);
  },
});

const READS = 1000;

const reading_again = (read_property: (style: Style, name: string) => unknown): Bench[string] => ({
  kestro() {
    const { appjson } = ship(generate(0));
    const style = make_run_app(appjson, 'example', 'live').style('Button_main_');
    // The names are collected before timing starts, and the same style is kept for all runs: this
    // row is about repeated reads.
    const names = style.json.child('properties').child_names();
    return () => repeat(names, (name) => read_property(style, name));
  },
  'Map.get'() {
    const values = new Map(Object.entries(styles.Button_main_.properties));
    return () => repeat([...values.keys()], (name) => values.get(name));
  },
});

/** The sum keeps the engine from leaving the reads out. */
function repeat(names: string[], read_one: (name: string) => unknown): number {
  let found = 0;
  // The names are gone through in a circle: with 7 of them, read 7 asks for the first again.
  for (let at = 0; at < READS; at++) if (read_one(names[at % names.length] as string)) found++;
  return found;
}

const megabytes_of = (make: () => unknown) => {
  const heap = () => {
    // The engine offers gc only when started with it exposed. Without it the figure also holds
    // garbage that has not been collected yet.
    globalThis.gc?.();
    return process.memoryUsage().heapUsed;
  };
  const before = heap();
  // The result has to stay referenced until the heap is measured again, and its use in the figure
  // sees to that.
  const kept = make();
  const used = heap() - before;
  return { figure: kept ? `${(used / 1e6).toFixed(1)} MB` : '' };
};

const memory = (what_is_read: (root: JSONNode) => unknown): Bench[string] => ({
  kestro() {
    // The text exists before the first measurement and so is left out of the figure. The parsed
    // objects are made inside and belong to it, for both contestants.
    const text = app(5);
    return megabytes_of(() => {
      const root = open(JSON.parse(text));
      what_is_read(root);
      return root;
    });
  },
  'plain JSON'() {
    const text = app(5);
    return megabytes_of(() => JSON.parse(text));
  },
});

export default {
  'one view of an app of 0.5 MB': opening(0.5),
  'one view of an app of 5 MB': opening(5),
  'one view of an app of 50 MB': opening(50),
  [`${READS} fixed values read again`]: reading_again((style, name) =>
    style.get_static_property(name),
  ),
  [`${READS} expressions found again`]: reading_again((style, name) => style.property(name)),
  'memory of an app of 5 MB, one view read': memory((root) => read(crowded(root))),
  'memory of an app of 5 MB, all views read': memory((root) =>
    root.child('mobile_views').children().map(read),
  ),
} satisfies Bench;
