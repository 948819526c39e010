import { perform_animate_in, perform_animate_out, stop_effect } from '@/web/effects';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { LegacyElementModification } from '../element_modifications';

const STEPS = 15;
const FADE = { duration: 400 };

/** Each folding group, with its next step. */
const slides = new WeakMap<WebElementInstance, ReturnType<typeof setTimeout>>();

function stop_slide(instance: WebElementInstance): void {
  instance.clearTimeout(slides.get(instance));
  slides.delete(instance);
}

/** Calls the step until it says that it was the last. */
function slide(instance: WebElementInstance, step: () => boolean): void {
  instance.drawn_node?.css('overflow', 'hidden');
  const go_on = () => {
    if (step()) {
      slides.delete(instance);
      instance.drawn_node?.css('overflow', 'visible');
    } else slides.set(instance, instance.setTimeout(go_on, 1));
  };
  go_on();
}

/** What its content needs. */
const open_height = (instance: WebElementInstance): number =>
  instance.state('actual_height') ?? instance.element.get_height();

const drawn_height = ({ drawn_node }: WebElementInstance): number =>
  Number.parseFloat(drawn_node?.[0]?.style.height ?? '') || 0;

function slide_open(instance: WebElementInstance): void {
  let height = drawn_height(instance);
  slide(instance, () => {
    const target = open_height(instance);
    height = Math.min(target, height + target / STEPS);
    instance.set_height(height);
    return height >= target;
  });
}

function slide_shut(instance: WebElementInstance): void {
  const canvas = instance.drawn_node;
  let height = drawn_height(instance);
  const step = height / STEPS;
  slide(instance, () => {
    height = height > step ? height - step : 0;
    instance.set_height(height);
    // It counts as hidden already, and the container leaves it alone.
    canvas?.css(height ? { height } : { height, display: 'none' });
    return !height;
  });
}

const is_set = ({ element }: WebElementInstance, name: string): boolean =>
  !!element.get_static_property(name);

/** How a group gives its room to what stands below it while it is hidden. */
export const group_collapse_definition = {
  do_show(given, transition, options, animate, is_first) {
    const instance = given as WebElementInstance;
    stop_effect(instance);
    stop_slide(instance);
    instance._is_visible_me = true;
    instance.ensure_drawn();
    instance.drawn_node?.css('display', '');
    instance._update_visible();
    if (!instance.run_mode()) return;
    const folds = is_set(instance, 'collapse_when_hidden') && !animate;
    if (folds && !is_first && is_set(instance, 'collapse_animation')) {
      if (instance.get_static_property('animation_type') !== 'fade') {
        slide_open(instance);
        return;
      }
      instance.set_height(open_height(instance));
      perform_animate_in(instance, { animation: 'transition.fadeIn' }, FADE, true);
      return;
    }
    instance.set_height(open_height(instance));
    if (animate) perform_animate_in(instance, transition, options, true);
  },

  do_hide(given, transition, options, animate, is_first) {
    const instance = given as WebElementInstance;
    stop_effect(instance);
    stop_slide(instance);
    instance.ensure_drawn();
    const gives_room = instance.run_mode() && is_set(instance, 'collapse_when_hidden');
    const shut = () => {
      if (gives_room) instance.set_height(0);
    };
    const moves = gives_room && !is_first && is_set(instance, 'collapse_animation');
    if (instance.run_mode() && animate) {
      perform_animate_out(instance, transition, options, shut);
    } else if (moves && instance.get_static_property('animation_type') === 'fade') {
      perform_animate_out(instance, { animation: 'transition.fadeOut' }, FADE, shut);
    } else if (moves) slide_shut(instance);
    else {
      shut();
      instance.drawn_node?.css('display', 'none');
    }
    instance._is_visible_me = false;
    instance._update_visible();
  },
} satisfies Pick<LegacyElementModification, 'do_show' | 'do_hide'>;
