/*
 * Plays an effect on a found element by handing its canvas to velocity with an opacity transition,
 * and leaves empty animations and those whose names begin with "transition." to the core action.
 * For its own effects the workflow goes on once the target is looked up, without waiting for the
 * effect to end.
 */
import { AnimateElement as Animate } from '@/core/core_actions/elements/AnimateElement';
import { find_target } from '@/core/core_actions/utilities/find_target';
import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { make_opacity_transition } from '@/web/effects';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { velocity, with_velocity } from '@/web/velocity';

/** Milliseconds in which the element gets its place. */
const TIME_TO_DRAW = 20;

/** Effects that neither show nor hide: only pages have those. */
export const AnimateElement: Partial<ActionDefinition> = {
  run(action, properties, context, callback) {
    const { animation, element_id, customize_duration } = properties;
    if (!animation || String(animation).startsWith('transition.')) {
      Animate.run?.(action, properties, context, callback);
      return;
    }
    // Without customize_duration, or with a duration of 0, velocity gets undefined.
    const duration = (customize_duration && properties.duration) || undefined;
    find_target(context.element, element_id).callback((error, found) => {
      if (error) log(error);
      if (found) play(found.target as WebElementInstance, animation, duration);
      callback();
    });
  },
};

function play(target: WebElementInstance, animation: string, duration?: number): void {
  target.with_canvas((canvas) =>
    target.setTimeout(() => {
      // Asked when the timer fires, not before: a document hidden by then plays nothing.
      if (document.hidden) return;
      with_velocity(() =>
        velocity(canvas, make_opacity_transition(target, { animation }), {
          duration,
          display: null,
        }),
      );
    }, TIME_TO_DRAW),
  );
}
