import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { draw_slider } from './slider';

export const slider_input: Partial<ElementDefinition> = {
  get_html: () => '<div></div>',
  initialize(given) {
    const instance = given as WebElementInstance;
    instance.wait_for_visible_lite(() =>
      draw_slider(instance, (is_vertical) =>
        is_vertical
          ? { width: 'calc(100% - 6px)', height: 'calc(100% - 2px)', beyond: '11px' }
          : { width: 'calc(100% - 7px)', height: '100%', beyond: '16px' },
      ),
    );
  },
};
