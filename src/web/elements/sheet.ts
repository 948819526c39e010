/*
 * Ties a sheet's nodes to its shown state: the outer node, the greyout and the blur of that
 * greyout change together. set_shown records the flag, writes display to both nodes and calls
 * _update_visible last, when they agree. Showing then starts an autorun for the blur, while hiding
 * and destruction remove it.
 */
import { sheetComponent } from '@/core/core_elements/components/SheetComponent';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property, on_property_change } from '@/lang/evaluation/element_eval';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { apply_blur_effect_to_greyout, remove_blur_effect_to_greyout } from './popups/greyout';

const blur = (instance: WebElementInstance): void => {
  const radius: number = evaluate_property(instance, 'backdrop_blur');
  if (radius) apply_blur_effect_to_greyout(instance, radius);
};

function set_shown(instance: WebElementInstance, is_shown: boolean): void {
  instance._is_visible_me = is_shown;
  const display = is_shown ? '' : 'none';
  instance.get_outer_canvas()?.css('display', display);
  // In a thumbnail the greyout is left as it is.
  if (!instance.thumbnail_mode()) instance.state('greyout')?.css('display', display);
  instance._update_visible();
}

/** The editor's canvas shows a sheet while its author works on it. */
export const sheet_hooks: WebHalf = {
  solid_component: sheetComponent,
  get_html: () => '<div></div>',
  get_children_canvas: ({ drawn_node }) => drawn_node,
  // The sheet starts out hidden and stays so until do_show runs.
  position_canvas: (node) => node.css('display', 'none').appendTo('.canvas'),
  initialize(instance) {
    on_property_change(instance, 'backdrop_blur', (radius) => {
      if (radius) instance.wait_for_visible_lite(() => blur(instance));
    });
    instance.on_destroy(() => remove_blur_effect_to_greyout(instance));
  },
  do_show(instance) {
    set_shown(instance, true);
    instance.autorun(() => blur(instance));
  },
  do_hide(instance) {
    set_shown(instance, false);
    remove_blur_effect_to_greyout(instance);
  },
};
