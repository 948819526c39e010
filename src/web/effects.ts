import { create_layout_resizing_keylist } from '@/core/core_elements/core_elements_utilities/layout_resizing';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import type { WebElementInstance } from './instance/WebElementInstance';
import {
  stop_velocity,
  type VelocityOptions,
  velocity,
  with_opacity,
  with_velocity,
} from './velocity';

const TIMEOUT_SECONDS = 30;
const AWAITS_EFFECT = 'kestro-awaits-effect';

/** Components write for themselves whether and how they are displayed. */
const AS_DRAWN = { display: null };

/** What shows or hides an element, by the name that the effects' library knows it by. */
interface Transition {
  animation: string;
}

interface RunningEffect {
  /** What the effect writes on the node, as it stood before. */
  inline?: { transform: string; opacity: string };
  /** How opaque the element was to be when the effect began. */
  opacity?: number;
}

const running = new WeakMap<WebElementInstance, RunningEffect>();

const opacity_of = (instance: WebElementInstance): number =>
  (evaluate_property(instance, 'opacity') ?? 100) / 100;

/** Gives back the node's own style, also where its properties have changed since. */
function settle(instance: WebElementInstance, { inline, opacity }: RunningEffect): void {
  running.delete(instance);
  const canvas = instance.drawn_node;
  canvas?.removeClass(AWAITS_EFFECT);
  if (canvas && inline) {
    canvas.css(inline);
    run_once(
      TIMEOUT_SECONDS,
      () => opacity_of(instance),
      (error, value) => {
        if (error || value === opacity || running.has(instance)) return;
        canvas.css('opacity', value === 1 ? '' : `${value}`);
      },
    );
  }
  instance.set_animating(false);
}

/** Whoever is shown or hidden while an effect runs begins as if there had been none. */
export function stop_effect(instance: WebElementInstance): void {
  const effect = running.get(instance);
  if (!effect) return;
  if (instance.drawn_node) stop_velocity(instance.drawn_node);
  settle(instance, effect);
}

/** The effect by which an element gets no more opaque than it is. */
export function make_opacity_transition(
  instance: WebElementInstance,
  { animation }: Transition,
  opacity?: number | string | null,
): string {
  const given = Number.parseFloat(`${opacity ?? ''}`);
  const factor = Number.isNaN(given)
    ? Number(instance.get_static_property('opacity', true) ?? 100) / 100
    : given;
  return with_opacity(animation, Number.isNaN(factor) ? 1 : factor);
}

function play(
  instance: WebElementInstance,
  effect: RunningEffect,
  transition: Transition,
  takes_static_opacity: boolean,
  options: VelocityOptions,
): void {
  const is_over = () => running.get(instance) !== effect;
  with_velocity(() => {
    if (is_over()) return;
    run_once(
      TIMEOUT_SECONDS,
      () => opacity_of(instance),
      (error, opacity) => {
        const canvas = instance.drawn_node;
        if (is_over() || !canvas) return;
        if (error) log(error);
        const { transform, opacity: inline_opacity } = (canvas[0] as HTMLElement).style;
        effect.inline = { transform, opacity: inline_opacity };
        effect.opacity = opacity;
        const name = make_opacity_transition(
          instance,
          transition,
          takes_static_opacity ? null : opacity,
        );
        instance.set_animating(true);
        stop_velocity(canvas);
        velocity(canvas, name, {
          ...options,
          complete_cb() {
            if (is_over()) return;
            settle(instance, effect);
            options.complete_cb?.();
          },
        });
        canvas.removeClass(AWAITS_EFFECT);
      },
    );
  });
}

/** Shows an element with an effect, once it is laid out. */
export function perform_animate_in(
  instance: WebElementInstance,
  transition: Transition,
  options: VelocityOptions = {},
  takes_static_opacity = !instance.element.uses_css_responsive(),
): void {
  stop_effect(instance);
  const effect: RunningEffect = {};
  running.set(instance, effect);
  instance.drawn_node?.addClass(AWAITS_EFFECT);
  instance._is_visible_me = true;
  instance._update_visible();
  instance._display_me();
  const css = instance.rendering_using_solid() ? AS_DRAWN : { display: '' };
  create_layout_resizing_keylist(() =>
    play(instance, effect, transition, takes_static_opacity, { ...options, ...css }),
  );
}

/** Hides an element with an effect. It keeps its place until the end. */
export function perform_animate_out(
  instance: WebElementInstance,
  transition: Transition,
  options: VelocityOptions = {},
  done?: () => void,
): void {
  stop_effect(instance);
  const effect: RunningEffect = {};
  running.set(instance, effect);
  play(instance, effect, transition, false, {
    ...(instance.rendering_using_solid() ? AS_DRAWN : instance.get_hidden_css()),
    ...options,
    complete_cb() {
      instance._is_visible_me = false;
      instance._update_visible();
      done?.();
    },
  });
}
