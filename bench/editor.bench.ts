import type { JSONNode, StoredJSON } from '@/lang/contracts/values';
import { lib_of } from '../test/lib.ts';
import type { Bench } from './bench.ts';
import { prepare } from './timers.ts';

const MANY = 10_000;
const FEW = 10;

/**
 * Stored with short keys, while read_texts asks for the same places as elements, properties and
 * text.
 */
const page_of = (count: number): StoredJSON => ({
  '%el': Object.fromEntries(
    Array.from({ length: count }, (_, at) => [
      `e${at}`,
      { id: `i${at}`, '%x': 'Text', '%p': { '%3': `Text ${at}`, order: at } },
    ]),
  ),
});

/** An editor whose server takes everything and answers nothing. Each page is a new place. */
async function open_editor() {
  const localStorage = { getItem: () => '1', setItem() {} };
  const page = { window: globalThis, kestro_bundle_name: 'edit', localStorage };
  // These globals must exist before the imports below, for modules that look at them while
  // loading.
  Object.assign(globalThis, page);
  prepare();
  const { set_running_tests } = await import('@/u/shared/run_environment');
  set_running_tests(true);
  const { set_global_lib } = await import('@/lib');
  const { MakeKey } = await import('@/u/shared/async/k_async');
  const { PromiseClass } = await import('@/u/shared/async/k_async');
  // Nothing here ever resolves this promise, so whatever waits for the server keeps waiting.
  const no_answer = () => new PromiseClass(undefined, 'the server');
  const undostack = {
    get_write_mode: () => 1,
    WRITE: 1,
    make_pending_key: () => MakeKey(null, 'a'),
  };
  const app = { appname: () => 'app', app_version: () => 'test' };
  const location = { get: no_answer, post: no_answer };
  set_global_lib(
    Object.assign(
      lib_of({
        ...app,
        app: () => app as never,
        location: location as never,
        is_edit_mode: () => true,
      }),
      { undostack, get_session_id: () => 'session' },
    ),
  );
  const { EditorJSON } = await import('@/lang/editor_json');
  const root = EditorJSON('app', 'test');
  let pages = 0;
  return (count: number) => {
    // The counter gives p0, p1 and so on, so a page never shares its place, or anything remembered
    // there, with an earlier one.
    const page = root._child('%p3')._child(`p${pages++}`);
    page._update(page_of(count));
    return page;
  };
}

function read_texts(page: JSONNode): number {
  let length = 0;
  for (const element of page.child('elements').children()) {
    // For 10,000 elements, "Text 0" to "Text 9999", the sum is 88,890 characters.
    length += String(element.child('properties').child('text').get()).length;
  }
  return length;
}

/** They are removed again, so that the page keeps its size. */
const adding = (count: number) => async () => {
  const open = await open_editor();
  const elements = open(count).child('elements');
  const added = Array.from({ length: 100 }, (_, at) => elements.child(`new${at}`));
  return () => {
    for (const element of added) element.set({ type: 'Text', properties: { text: 'New' } });
    // Reading the names between the two loops makes sure the additions have arrived: 10,100 names
    // on the large page, 110 on the small one.
    if (elements.child_names().length !== count + added.length) throw new Error('Not added');
    for (const element of added) element.set(null);
  };
};

export default {
  'one text of each of 10,000 elements, first read by an author': {
    async kestro() {
      const open = await open_editor();
      const { autotop } = await import('@/u/shared/async/autorun');
      // Each run uses up one page, since only a first reading counts. After 30 runs a page is
      // written within the timed run. That takes longer, and as the fewest milliseconds are kept,
      // it does not spoil the result.
      const pages = Array.from({ length: 30 }, () => open(MANY));
      return () => {
        let length = 0;
        autotop(() => {
          length = read_texts(pages.pop() ?? open(MANY));
        });
        // The length is checked directly after autotop, so the reading must have happened within
        // that call. Had it not, the length would still be 0.
        if (length < MANY) throw new Error('Not read');
      };
    },
    async 'by a phone'() {
      prepare();
      const { RuntimeJSON } = await import('@/lang/json');
      const stored = page_of(MANY);
      return () => read_texts(new RuntimeJSON(stored, null, null, null, 'app', 'test'));
    },
  },
  '100 elements added to a page of 10,000, and removed': {
    kestro: adding(MANY),
    'to a page of 10': adding(FEW),
  },
} satisfies Bench;
