import { should_block_cookies } from '@/core/core_elements/shared/cookies';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property, pre_cache } from '@/lang/evaluation/element_eval';
import { owner_warn } from '@/logger';
import { do_add_an_invisible_div_on_the_top } from '@/web/element_types/invisible_layer';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { in_safe_mode, place_markup, SANDBOX, write_frame, write_markup } from './author_markup';

/** An author's own markup, where no component draws it. */
export const html_hooks: WebHalf = {
  get_html: () => '<div></div>',
  register: (instance) => {
    if (!instance.run_mode() || !in_safe_mode()) return;
    const element = instance.element.get_name();
    owner_warn('This HTML element is not rendered in safe mode', { element });
  },
  initialize: (instance) => follow_markup(instance),
  wrapped_canvas_append({ drawn_node }, place) {
    if (drawn_node?.[0]) place_markup(drawn_node[0], place);
  },
};

interface Ways {
  /** Is called for each change of what it reads. By itself the markup is the element's content. */
  write_inline?(node: HTMLElement, html: string): void;
  /** In pixels; without one a frame fills the element. */
  frame_size?(): Partial<Record<'width' | 'height', number>>;
}

/** Shows the markup in the page, in a frame of its own, or as the editor's preview of both. */
export function follow_markup(instance: WebElementInstance, ways: Ways = {}): void {
  const node = instance.drawn_node?.[0];
  if (!node) return;
  const { write_inline = write_anew(), frame_size } = ways;
  let frame: HTMLIFrameElement | undefined;
  let end_wait: (() => void) | undefined;

  const begin = () => {
    if (instance.run_mode() && in_safe_mode()) return;
    pre_cache(instance, ['html', 'useiframe']);
    instance.autorun(() => {
      const html: string = evaluate_property(instance, 'html') ?? '';
      const in_frame = !!evaluate_property(instance, 'useiframe');
      if (!instance.run_mode()) {
        node.replaceChildren(preview(html));
        do_add_an_invisible_div_on_the_top(instance);
      } else if (in_frame) {
        frame ??= make_frame();
        if (frame.parentElement !== node) node.replaceChildren(frame);
        const { width, height } = frame_size?.() ?? {};
        frame.style.width = width ? `${width}px` : '100%';
        frame.style.height = height ? `${height}px` : '100%';
        end_wait?.();
        end_wait = write_frame(frame, html, instance);
      } else {
        if (frame?.parentElement === node) frame.remove();
        write_inline(node, html);
      }
    });
  };
  if (instance.get_static_property('defer_drawing')) instance.wait_for_visible_lite(begin);
  else begin();
}

/** Writes what differs from the last: a script runs once, and what visitors type stays. */
export function write_anew(): (node: HTMLElement, html: string) => void {
  let written: string | undefined;
  return (node, html) => {
    if (html === written) return;
    written = html;
    write_markup(node, html);
  };
}

function bare_frame(): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.style.border = 'none';
  return frame;
}

function make_frame(): HTMLIFrameElement {
  const frame = bare_frame();
  frame.src = 'about:blank';
  if (should_block_cookies()) frame.setAttribute('sandbox', SANDBOX);
  return frame;
}

/** The author's scripts run there, too, but reach nothing of the editor. */
function preview(html: string): HTMLIFrameElement {
  const frame = bare_frame();
  frame.id = 'user_preview_iframe';
  frame.setAttribute('sandbox', 'allow-scripts');
  frame.width = '100%';
  frame.height = '100%';
  frame.textContent = '(this browser does not support HTML element preview rendering)';
  frame.srcdoc = html;
  return frame;
}
