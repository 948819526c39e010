import type { Canvas } from '../core_elements_utilities/web_layer';
import { type StyleRecord, toDashes } from './css_text';

export { toDashes as convertStyle } from './css_text';

/**
 * Runs what styles a drawn node on one that only records: so one piece of code serves nodes that are
 * drawn already and components that are about to be. Whatever it looks for below is the node itself.
 */
export function withMockCanvas(style_node: (canvas: MockCanvas) => void): {
  style: StyleRecord;
  className: string;
} {
  const canvas = new MockCanvas();
  style_node(canvas);
  const { style, className } = canvas[0];
  const dashed = Object.entries(style).map(([name, value]) => [toDashes(name), value]);
  return { style: Object.fromEntries(dashed), className: className.trim() };
}

export class MockCanvas implements Canvas {
  readonly length = 1;
  readonly 0: { style: StyleRecord; className: string } = { style: {}, className: '' };
  private readonly record = new Map<string, unknown>();

  css(name: string | object, value?: unknown): this {
    Object.assign(this[0].style, typeof name === 'string' ? { [name]: value } : name);
    return this;
  }

  data(name: string, ...given: unknown[]): unknown {
    if (!given.length) return this.record.get(name);
    this.record.set(name, given[0]);
    return this;
  }

  width(): number {
    return 0;
  }

  find(): this {
    return this;
  }

  addClass(names: string): this {
    this[0].className += ` ${names}`;
    return this;
  }

  removeClass(names: string): this {
    this[0].className = this[0].className.replace(names.trim(), '');
    return this;
  }

  attr(): this {
    return this;
  }
}
