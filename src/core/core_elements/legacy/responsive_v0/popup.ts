/*
 * Places, sizes and shows popups on older pages. In run mode the canvas is fixed to the body and
 * stays hidden until its width has been evaluated; only then is it revealed and fitted to the
 * window. Elsewhere it takes its drawn width at once. Movement of the content changes the height
 * separately, once the popup is visible.
 */
import $ from 'jquery';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { run_once } from '@/u/shared/async/autorun';
import { popup_hooks, popup_layer } from '@/web/elements/popups';
import {
  follow_heights,
  get_popup_positioning,
  get_popup_top,
  resize_popup,
} from '@/web/elements/popups/placement';
import { open_layer, reveal, show_while_edited } from '@/web/elements/popups/showing';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { ignoreError } from '../../shared/ignore_error';
import type { LegacyElementModification } from './element_modifications';

const TIMEOUT_SECONDS = 30;
/** On both sides together, in pixels. */
const ROOM_BESIDE = 20;

/** As wide as it was drawn, or as the window lets it be, but never less than it needs. */
const fitted_width = (
  { element }: WebElementInstance,
  room = $(window).width() as number,
  width = element.get_width(),
): number => Math.max(element.get_min_width(), Math.min(width, room - ROOM_BESIDE));

/** A popup of an older page has the size that was drawn, and grows with its content. */
export const popup: LegacyElementModification = {
  initialize(instance) {
    popup_hooks.initialize?.(instance);
    // Shared by the waiting callbacks, so a popup that was hidden during several messages takes
    // the height of the latest one.
    let movement = 0;
    instance.on_message('child_movement', (latest: number) => {
      movement = latest ?? 0;
      instance.wait_for_visible(() => {
        const height = instance.element.get_height() + movement;
        instance.drawn_node?.css('height', height);
        get_popup_positioning(instance, height);
      });
    });
  },

  position_canvas(canvas, instance) {
    const { element } = instance;
    const runs = instance.run_mode();
    canvas.css({
      position: runs ? 'fixed' : 'absolute',
      height: element.get_height(),
      top: get_popup_top(instance),
      left: '50%',
    });
    canvas.appendTo(runs ? document.body : '.canvas');
    instance.on_destroy(() => void canvas.remove());
    instance.autorun(() => canvas.css('z-index', popup_layer(instance)));
    if (!runs) {
      const width = element.get_width();
      // With left at 50%, a margin of minus half the width centres the popup: 400 wide gives -200.
      canvas.css({ width, 'margin-left': -width / 2 });
      return;
    }
    canvas.css('display', 'none');
    instance.on_resize((width) => {
      // The new window width is the room here. Drawn 600 wide with a least width of 320, the popup
      // gets 480 in a room of 500, but 320 in a room of 300.
      if (instance.is_visible(true)) resize_popup(instance, fitted_width(instance, width));
    });
    follow_heights(instance);
  },

  do_show(instance, transition, options, animate) {
    open_layer(instance);
    if (!instance.run_mode()) {
      show_while_edited(instance);
      return;
    }
    const show = (width: number | undefined) => {
      // The width may arrive after the popup was destroyed or hidden again, and then it must not
      // reappear.
      if (instance.is_destroyed() || instance._has_been_hidden) return;
      // Nobody knows how large it would be: its layer goes again.
      if (!width) {
        // A width of 0 ends here too, which takes back the layer opened above.
        instance.do_hide();
        return;
      }
      instance.drawn_node?.css({ width, 'margin-left': -width / 2 });
      reveal(instance, transition, options, !!animate);
      // Fits the evaluated width, not the drawn one, to the window; undefined leaves the room at
      // its default.
      instance._set_immediate(() =>
        resize_popup(instance, fitted_width(instance, undefined, width)),
      );
    };
    run_once(TIMEOUT_SECONDS, () => evaluate_property(instance, 'width'), ignoreError(show));
  },
};
