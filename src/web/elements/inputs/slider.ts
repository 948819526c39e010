/*
 * Draws a slider with one handle or two by the noUiSlider library, which is loaded when the first
 * slider needs it. `draw_slider` puts an empty box into the element at once, and `run` fills it
 * when the library has come. An autorun builds the widget anew whenever a property it reads
 * changes; `shown` carries the value across these rebuilds. Moves by the user go out as messages,
 * while changes of the element's value come in through `show`.
 */
import $ from 'jquery';
import type { API, Options, target as SliderBox } from 'nouislider';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { choice_label } from '@/core/core_elements/shared/inputs/input_label';
import { ends_of, has_range } from '@/core/core_elements/slider_input';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { log } from '@/logger';
import { input_change_autorun } from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { load_once } from '@/web/load_once';
// A stylesheet that failed to load would not be asked for again.
import 'nouislider/dist/nouislider.css';
import './slider.css';

/*
 * A slider, as pages of both layouts have it. How large it is differs.
 */

interface Sizes {
  width: string;
  height: string;
  /** How much larger than the track a handle is. */
  beyond: string;
}

/** Reactive. */
type ReadSizes = (is_vertical: boolean) => Sizes;

const load = load_once(() => import('nouislider').then((module) => module.default));
type Library = Awaited<ReturnType<typeof load>>;

export function draw_slider(
  instance: WebElementInstance,
  read_sizes: ReadSizes,
  when_drawn: (handles: HTMLElement[]) => void = () => {},
): void {
  const canvas = instance.drawn_node as JQuery;
  const box = $('<div class="kestro-slider">').appendTo(canvas.css('padding', 8));
  if (instance.run_mode()) canvas.addClass(CLICKABLE_ELEMENT);
  load().then((library) => {
    // The element may have been removed while the library was loading.
    if (!instance.is_destroyed()) run(library, instance, { box, read_sizes, when_drawn });
  }, log);
}

interface Drawing {
  box: JQuery;
  read_sizes: ReadSizes;
  when_drawn: (handles: HTMLElement[]) => void;
}

function run(library: Library, instance: WebElementInstance, drawing: Drawing): void {
  const { box, read_sizes, when_drawn } = drawing;
  const node = box[0] as SliderBox;
  const is_range = has_range(instance.element);
  const is_running = instance.run_mode();
  // A plain variable on purpose of the autorun below: a moved handle must not rebuild the widget
  // in the middle of a drag, yet the next rebuild starts from the latest value.
  let shown: AuthorValue = null;

  const show = (value: AuthorValue) => {
    // Lists are turned into arrays by `all`, other values are taken as they are. An empty list
    // counts as no value, and then the handles stay where they are.
    const values = value?.all?.() ?? value;
    shown = values?.length === 0 ? null : values;
    // With false the widget doesn't fire its `set` event for a value that comes from the program.
    if (shown != null) node.noUiSlider?.set(shown, false);
  };
  const read = () => {
    const values = node.noUiSlider?.get(true);
    // A range yields an array of two numbers, a single handle one number.
    return is_range ? values : Number(values);
  };
  const tell = (message: string) => () =>
    // The widget is done with the move only then.
    instance._set_immediate(() => {
      // Stored before the message is sent, so a rebuild that the message causes keeps the user's
      // position.
      shown = read();
      instance.message(message, shown);
    });

  instance.autorun(() => {
    const property = (name: string) => evaluate_property(instance, name);
    const is_vertical = property('orientation') === 'vertical';
    const is_disabled = !!property('disabled');
    const options = scale_of(instance, { is_range, is_vertical, shown });
    const { beyond, ...sizes } = read_sizes(is_vertical);
    const colours = {
      '--track': property('background_color'),
      '--edge': property('border_color'),
      '--handle': property('handle_color'),
      '--area': property('range_area_color'),
    };
    // The library refuses to create a second slider on the same node, so the old one has to go
    // first.
    node.noUiSlider?.destroy();
    const slider: API = library.create(node, options);
    box.css({ ...sizes, cursor: is_disabled ? 'default' : 'pointer' });
    for (const [name, value] of Object.entries({ ...colours, '--beyond': beyond })) {
      node.style.setProperty(name, value);
    }
    // Without listeners a slider in the editor, or a disabled one, sends no messages. Being
    // enabled again runs this autorun, which makes a new widget with listeners.
    if (is_disabled || !is_running) slider.disable();
    else {
      slider.on('slide', tell('user_change'));
      slider.on('change', tell('user_submit'));
    }
    const handles = box.find('.noUi-handle');
    handles.attr('aria-label', choice_label(instance) ?? null);
    when_drawn(handles.toArray());
  });
  input_change_autorun(instance, show);
  instance.on_message('set_focus', () => void box.find('.noUi-handle').first().trigger('focus'));
  instance.on_destroy(() => node.noUiSlider?.destroy());
}

/** Reactive. Without a way between its ends the handle stays at the lower one. */
function scale_of(
  instance: WebElementInstance,
  { is_range, is_vertical, shown }: { is_range: boolean; is_vertical: boolean; shown: AuthorValue },
): Options {
  // The library needs a maximum above the minimum. With both ends at 5 the range becomes 5 to 6,
  // and the start is 5, or 5 and 5 for a range, whatever value was shown.
  const [min, highest] = ends_of(instance);
  const max = highest > min ? highest : min + 1;
  const ends = is_range ? [min, highest] : min;
  // With no value, a single handle starts at the minimum and a range covers everything. A step of
  // 0 becomes undefined, which leaves the movement without steps.
  return {
    start: highest > min ? (shown ?? ends) : is_range ? [min, min] : min,
    range: { min, max },
    step: evaluate_property(instance, 'step') || undefined,
    connect: is_range,
    // While a handle glides to its place, nobody could take it.
    animate: false,
    behaviour: is_range ? 'drag-tap' : 'tap',
    orientation: is_vertical ? 'vertical' : 'horizontal',
    // Upwards is more.
    direction: is_vertical ? 'rtl' : 'ltr',
  };
}
