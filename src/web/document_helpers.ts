/*
 * Extends the global u with helpers that need a document. They take a jQuery collection or a bare
 * element, and node_of reduces either to its first element, or undefined if there is none.
 * add_document_helpers then puts a frozen object with the shared members and these helpers in
 * place of the old u.
 */
import $ from 'jquery';
import { apply_css_fallbacks } from '@/core/core_elements/components/css_text';
import { bbcode_to_html } from './bbcode_to_html';
import { fixed_ancestor } from './scrolling';
import { velocity } from './velocity';

/** A node of the document, as plugins have it. */
type Node = JQuery | HTMLElement;

const node_of = (node: Node): HTMLElement | undefined => $(node as HTMLElement)[0];

function make<Kind extends HTMLElement>(markup: string, classes?: string, parent?: Node) {
  const node = $<Kind>(markup).addClass(classes ?? '');
  if (parent) node.appendTo(parent as HTMLElement);
  return node;
}

/** What `u` has in web pages alone: stored plugins call these by name. */
const helpers = {
  div: (classes?: string, parent?: Node) => make('<div>', classes, parent),
  img: (classes?: string, parent?: Node, address?: string) => {
    const picture = make<HTMLImageElement>('<img alt="">', classes, parent);
    return address ? picture.attr('src', address) : picture;
  },
  input: (type = 'text', parent?: Node) =>
    make<HTMLInputElement>('<input>', '', parent).attr('type', type),
  apply_css_fallbacks,
  bbcode_to_html,
  velocity,
  /** The page has no effects beside those of its library. */
  custom_transitions: {},

  /** The focus stays where it is. */
  trigger_blur: (field: Node) => void node_of(field)?.dispatchEvent(new FocusEvent('blur')),
  is_fixed(node: Node): boolean {
    const found = node_of(node);
    return !!found && !!fixed_ancestor(found);
  },
  is_fullscreen: (): boolean => !!document.fullscreenElement,
  /** The whole of it. */
  isScrolledIntoView(node: Node): { status: boolean } {
    // A missing node gets an empty rectangle, whose height 0 makes the status false.
    const { top, bottom, height } = node_of(node)?.getBoundingClientRect() ?? new DOMRect();
    return { status: height > 0 && top >= 0 && bottom <= innerHeight };
  },
  // A width of 0 comes out as undefined, just like a missing node.
  real_inner_width: (node: Node): number | undefined => node_of(node)?.clientWidth || undefined,
  console_with_styling: (text: string, css: string): void => console.log(`%c${text}`, css),
};

export function add_document_helpers(): void {
  // Getters read the former object at every access, so values that change there later still show;
  // names added there later don't. As the getters have no setter, Object.assign throws if a helper
  // shares a name with them, which a second call would cause.
  const shared = globalThis.u;
  const all = {} as typeof globalThis.u;
  for (const name of Object.keys(shared) as (keyof typeof shared)[]) {
    Object.defineProperty(all, name, { enumerable: true, get: () => shared[name] });
  }
  globalThis.u = Object.freeze(Object.assign(all, helpers));
}
