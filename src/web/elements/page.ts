/*
 * Draws a page as one div that holds its children directly. Outside run mode the canvas only joins
 * the editor's canvas; in run mode it goes into the body, sized by the root element and the
 * container layout.
 */
import $ from 'jquery';
import { drawBackdrop } from '@/core/core_elements/components/drawBackdrop';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { follow_document } from './page_document';

/** How a page of the newer layout is drawn by its type's hooks: as its component draws it. */
export const page_hooks: WebHalf = {
  get_html: () => '<div class="main-page"></div>',
  get_children_canvas: ({ drawn_node }) => drawn_node,

  position_canvas(canvas, instance) {
    if (!instance.run_mode()) {
      $('.canvas').append(canvas);
      return;
    }
    const { element } = instance;
    const root = element.root();
    const layout = element.container_layout();
    const is_column = layout === 'column';
    // The keys after the spread win over equal ones from root_limits. With a root_min_height of
    // 600 the page keeps 600px even where 100% comes to less.
    canvas.css({
      ...root?.root_limits(),
      width: layout === 'fixed' ? element.get_width() : '100%',
      'min-height': `max(${root?.root_min_height() ?? 0}px, 100%)`,
      margin: '0 auto',
      position: 'relative',
      'z-index': 2,
      ...(is_column && { height: 'max-content', 'flex-shrink': 0 }),
    });
    const body = $(document.body).append(canvas);
    if (is_column) body.css({ display: 'flex', 'flex-direction': 'column' });
    // The body outlives the page, so the flex styles set for a column must go with it.
    instance.on_destroy(() => {
      canvas.remove();
      if (is_column) body.css({ display: '', 'flex-direction': '' });
    });
  },

  initialize(instance) {
    follow_document(instance);
    const node = instance.drawn_node?.[0];
    if (node) drawBackdrop(instance, node);
  },
};
