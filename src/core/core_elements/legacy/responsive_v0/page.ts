import $ from 'jquery';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { is_debug_mode } from '@/u/shared/run_environment';
import type { Container } from '@/web/containers';
import { follow_document } from '@/web/elements/page_document';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { drawBackdrop } from '../../components/drawBackdrop';
import type { LegacyElementModification } from './element_modifications';
import { draw_stripes } from './stripes';

/** Pixels below the content, so that the debugger hides nothing of it. */
const extra_height = (): number => (is_debug_mode() ? 300 : 0);

const follows_window = ({ element }: WebElementInstance): boolean =>
  !!element.root()?.use_responsive_algorithm();

/** Of the page that runs. Whatever its author says, it has the least width that it needs. */
function run_mode_width(instance: WebElementInstance): number {
  const { element } = instance;
  const is_fixed = !is_responsive_mode(instance) || instance.get_static_property('fixed_width');
  return is_fixed
    ? element.get_width()
    : Math.max(element.get_min_width(), $(window).width() as number);
}

const is_responsive_mode = (instance: WebElementInstance): boolean =>
  instance.run_mode() && follows_window(instance);

/** Milliseconds in which a scroll bar answers to a change of the layout. */
const ECHO = 100;

/** Lays the page out for its width, now and whenever the window gets another. */
function initialize_container_width(instance: WebElementInstance, container: Container): void {
  if (!is_responsive_mode(instance)) return;
  let last = { width: 0, of_window: 0, at: 0 };
  /** At this width the content brings a scroll bar, which leaves less. */
  let too_wide = Number.POSITIVE_INFINITY;
  const resize = () => {
    const now = { width: run_mode_width(instance), of_window: innerWidth, at: performance.now() };
    // A video that fills the screen goes back to the place that it had.
    if (now.width === last.width || document.fullscreenElement) return;
    // What is hidden in narrow pages may bring the scroll bar that makes the page narrow: it would
    // come and go for ever.
    const is_echo = now.of_window === last.of_window && now.at - last.at < ECHO;
    if (!is_echo) too_wide = Number.POSITIVE_INFINITY;
    else if (now.width < last.width) too_wide = last.width;
    else if (now.width >= too_wide) return;
    last = now;
    container.resize_width(now.width);
    instance.drawn_node?.css('width', now.width);
  };
  resize();
  // The first content, too, may bring a scroll bar.
  const sizes = new ResizeObserver(resize);
  sizes.observe(document.documentElement);
  addEventListener('resize', resize);
  instance.on_destroy(() => {
    sizes.disconnect();
    removeEventListener('resize', resize);
  });
}

/** The root of a page of the older layout. */
export const page: LegacyElementModification = {
  position_canvas(canvas, instance) {
    if (instance.responsive_mode()) {
      instance.legacy_container.add(instance);
      return;
    }
    const size = { width: run_mode_width(instance), height: instance.element.get_height() };
    canvas.css({ ...size, margin: '0 auto', position: 'relative', 'z-index': 2 });
    if (instance.edit_mode()) {
      $('.canvas').append(canvas);
      return;
    }
    $(document.body).append(canvas.css('min-height', '100%'));
    instance.on_destroy(() => canvas.remove());
  },

  register(instance) {
    instance.on_message('child_movement', (movement) => {
      instance.state('last_delta', movement ?? null);
    });
  },

  initialize(instance) {
    const { element, drawn_node: canvas } = instance;
    if (!canvas) return;
    follow_document(instance);

    const backdrop = follows_window(instance) ? canvas : make_backdrop(instance);
    if (backdrop === canvas) canvas.css('overflow', 'hidden');
    if (backdrop[0]) drawBackdrop(instance, backdrop[0]);
    const grow = (movement: number) => {
      const height = element.get_height() + movement + extra_height();
      canvas.css('height', height);
      if (backdrop !== canvas) backdrop.css('height', height);
    };
    grow(0);
    instance.autorun(() => {
      const movement = instance.state('last_delta') ?? null;
      if (movement !== null) grow(movement);
    });
    if (instance.run_mode()) offer_fix(instance, canvas, backdrop);
    if (instance.edit_mode()) on_property_change(instance, 'height', () => grow(20));
    if (backdrop !== canvas) draw_stripes(instance, backdrop, grow);
  },

  additional_data: {
    is_responsive_mode,
    calculate_run_mode_width: run_mode_width,
    initialize_container_width,
  },
};

declare global {
  var fix_backdrop_height: (() => void) | undefined;
}

/** For code of the app's author that has changed the height of the page by hand. */
function offer_fix(instance: WebElementInstance, canvas: JQuery, backdrop: JQuery): void {
  const fix_backdrop_height = () => void backdrop.css('height', canvas.outerHeight() ?? '');
  globalThis.fix_backdrop_height = fix_backdrop_height;
  instance.on_destroy(() => {
    if (globalThis.fix_backdrop_height !== fix_backdrop_height) return;
    globalThis.fix_backdrop_height = undefined;
  });
}

/** A page whose elements keep their places is as wide as it was drawn. What lies behind fills the window. */
function make_backdrop(instance: WebElementInstance): JQuery {
  const { element } = instance;
  const is_thumbnail = instance.thumbnail_mode();
  const backdrop = $('<div class="stripe-container Backdrop">').css({
    position: 'absolute',
    top: 0,
    'z-index': 1,
    width: is_thumbnail ? element.get_width() : '100%',
    'min-width': element.get_width(),
    'min-height': is_thumbnail ? '' : '100%',
    overflow: 'hidden',
  });
  instance.legacy_container.get_canvas()?.append(backdrop);
  instance.on_destroy(() => backdrop.remove());
  return backdrop;
}
