import { expect, test, vi } from 'vitest';
import { open_world, source } from '../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { safe_register } from '@/shared/safe_require';
import { Box } from '@/u/shared/async/autorun';
import { apply_dynamic_properties_text, recognize_links } from './older_text';

test.each([
  ['see www.a.test.', {}, 'see [url=http://www.a.test]www.a.test[/url].'],
  ['https://a.test/b_(c)', {}, '[url=https://a.test/b_(c)]https://a.test/b_(c)[/url]'],
  ['me@a.test', {}, '[email=me@a.test]me@a.test[/email]'],
  [
    'www.a.test',
    { nofollow: true, link_color: 'rgba(255, 0, 0, 1)' },
    '[color=#ff0000][url=http://www.a.test nofollow=true]www.a.test[/url][/color]',
  ],
])('%s', (text, options, marked_up) => {
  expect(recognize_links(text, options).toLowerCase()).toBe(marked_up);
});

/** Stands for a piece of a web page whose lines are 10 characters long and 20 pixels high. */
class FakePiece {
  innerHTML = '';
  style: Record<string, string> = {};
  content: FakePiece | null = null;
  querySelector = () => this.content;
  dispatchEvent = () => true;
  get offsetHeight() {
    return Math.ceil(this.innerHTML.length / 10) * 20;
  }
}

class WebText extends ElementInstance {
  readonly canvas = new FakePiece();
  readonly heights: number[] = [];
  readonly visible = Box(true);
  get_canvas = () => this.canvas as AuthorValue;
  set_height = (pixels: number) => void this.heights.push(pixels);
  override is_visible(): boolean {
    return this.visible();
  }
}

test('an element is as high as its text, and keeps its height while it is invisible', async () => {
  const turn = vi.fn();
  safe_register('./u/client/dom', {
    has_bbcode: () => false,
    bbcode_to_html: (text: string) => text,
    div: (_name: string, parent: FakePiece) => {
      parent.content = new FakePiece();
      return parent.content;
    },
  });
  safe_register('./core/core_elements/core_elements_utilities/element_utils', {
    add_layout_resizing_key: () => ({ turn }),
  });
  vi.stubGlobal('getComputedStyle', () => ({ paddingTop: '3px', borderTopWidth: '' }));

  const text = Box('Hello');
  const properties = { text: { type: 'Text' }, stretch_to_fit: true, height: 30 };
  const elements = { e1: { id: 'e1', type: 'Text', properties } };
  const pages = { p1: { id: 'p1', name: 'p', type: 'Page', elements } };
  const app = open_world({
    sources: { Text: source('text', () => text()) },
    app: { pages },
  });
  const instance = new WebText(app.element('e1') as GenericElement, 'run');
  const drawn = (times: number) => vi.waitFor(() => expect(turn).toHaveBeenCalledTimes(times));

  apply_dynamic_properties_text(instance);
  await drawn(1);
  text('Hello, whoever you are');
  await drawn(2);
  instance.visible(false);
  text('Hi');
  await drawn(3);
  text('Hello again, whoever you are');
  await drawn(4);
  expect(instance.heights).toEqual([30, 63, 30]);
});
