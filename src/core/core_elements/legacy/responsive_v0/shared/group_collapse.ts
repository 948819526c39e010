import { perform_animate_in, perform_animate_out, stop_effect } from '@/web/effects';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { LegacyElementModification } from '../element_modifications';

const FADE = { duration: 400 };
const STEPS = 15;

/** Elements that are opening or closing, each with its next step. */
const timers = new WeakMap<WebElementInstance, ReturnType<typeof setTimeout>>();

interface Fold {
  /** Pixels. */
  from: number;
  /** Asked at each step: what opens may grow meanwhile. */
  to(): number;
  write(length: number): void;
  done(): void;
}

/** Opens or closes an element in steps. Whoever shows or hides it meanwhile stops that first. */
function fold(instance: WebElementInstance, { from, to, write, done }: Fold): void {
  let length = from;
  const step = () => {
    const target = to();
    const stride = Math.max(from, target) / STEPS;
    length = target ? Math.min(target, length + stride) : Math.max(0, length - stride);
    write(length);
    if (length !== target) timers.set(instance, instance.setTimeout(step, 1));
    else {
      timers.delete(instance);
      done();
    }
  };
  step();
}

function stop_folding(instance: WebElementInstance): void {
  instance.clearTimeout(timers.get(instance));
  timers.delete(instance);
}

/** What its content needs. */
const open_height = (instance: WebElementInstance): number =>
  instance.state('actual_height') ?? instance.element.get_height();

const drawn_height = ({ drawn_node }: WebElementInstance): number =>
  Number.parseFloat(drawn_node?.[0]?.style.height ?? '') || 0;

function slide(instance: WebElementInstance, to: () => number, done: () => void): void {
  const canvas = instance.drawn_node?.css('overflow', 'hidden');
  fold(instance, {
    from: drawn_height(instance),
    to,
    write(height) {
      instance.set_height(height);
      // One that closes counts as hidden, and its container leaves it alone.
      canvas?.css('height', height);
    },
    done() {
      canvas?.css('overflow', 'visible');
      done();
    },
  });
}

/** Whether it folds, and how: at once, in steps or by fading. */
function way_to_fold(instance: WebElementInstance, is_first = false): 'at once' | 'slide' | 'fade' {
  if (is_first || !instance.get_static_property('collapse_animation')) return 'at once';
  return instance.get_static_property('animation_type') === 'fade' ? 'fade' : 'slide';
}

/** How a group gives its room to what stands below it while it is hidden. */
export const group_collapse_definition = {
  do_show(instance, transition, options, animate, is_first) {
    stop_effect(instance);
    stop_folding(instance);
    instance._is_visible_me = true;
    instance.ensure_drawn();
    instance.drawn_node?.css('display', '');
    instance._update_visible();
    if (!instance.run_mode()) return;
    const folds = !animate && instance.element.collapse_when_hidden();
    const way = folds ? way_to_fold(instance, is_first) : 'at once';
    if (way === 'slide') {
      slide(
        instance,
        () => open_height(instance),
        () => {},
      );
      return;
    }
    instance.set_height(open_height(instance));
    if (animate) perform_animate_in(instance, transition, options, true);
    else if (way === 'fade') {
      perform_animate_in(instance, { animation: 'transition.fadeIn' }, FADE, true);
    }
  },

  do_hide(instance, transition, options, animate, is_first) {
    stop_effect(instance);
    stop_folding(instance);
    instance.ensure_drawn();
    const folds = instance.run_mode() && instance.element.collapse_when_hidden();
    const way = folds ? way_to_fold(instance, is_first) : 'at once';
    const shut = () => {
      if (folds) instance.set_height(0);
    };
    const disappear = () => void instance.drawn_node?.css('display', 'none');
    if (animate && instance.run_mode()) perform_animate_out(instance, transition, options, shut);
    else if (way === 'slide') slide(instance, () => 0, disappear);
    else if (way === 'fade') {
      perform_animate_out(instance, { animation: 'transition.fadeOut' }, FADE, shut);
    } else {
      shut();
      disappear();
    }
    instance._is_visible_me = false;
    instance._update_visible();
  },
} satisfies Pick<LegacyElementModification, 'do_show' | 'do_hide'>;
