/*
 * Draws a textarea and, at run time, has it grow with its text while the element's height is to
 * fit its content. `fill_multi_line` does the common wiring and calls `is_on` and `measure` of the
 * `Growth` it is given; `follow` then attaches or removes the widget as that setting changes.
 * `widget` doubles as the switch: while it is undefined, measuring does nothing.
 */
import type { WebHalf } from '@/lang/contracts/element_definition';
import { is_fitting_height } from '@/lang/evaluation/element_props';
import { or_throw } from '@/lib';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { type Autosize, fill_multi_line, load_autosize, SINGLE_ROW_VERSION } from './multi_line';

export const multiline_input: WebHalf = {
  get_html: () => '<textarea></textarea>',
  initialize(instance) {
    instance.wait_for_visible_lite(() => {
      const growth = new Growth(instance);
      fill_multi_line(instance, growth);
      if (instance.run_mode()) growth.follow();
    });
  },
};

/** Has the field grow with its text, as long as its element is to have the height of its content. */
class Growth {
  private readonly instance: WebElementInstance;
  private readonly field: HTMLTextAreaElement;
  private widget: Autosize | undefined = undefined;
  /** The field's own style when it was last measured: whatever places it writes there, too. */
  private measured = '';
  /**
   * Measuring writes to the style itself, so without the comparison with `measured` each
   * measurement would set off the next. Only a style that differs from the last measured one leads
   * to a new one.
   */
  private readonly styles = new MutationObserver(() => {
    if (this.field.style.cssText !== this.measured) this.measure();
  });

  constructor(instance: WebElementInstance) {
    this.instance = instance;
    this.field = instance.drawn_node?.[0] as unknown as HTMLTextAreaElement;
  }

  is_on = (): boolean => !!this.widget;

  measure = (): void => {
    if (!this.widget) return;
    this.widget.update(this.field);
    this.measured = this.field.style.cssText;
  };

  follow(): void {
    const { instance, field } = this;
    instance.autorun(() => {
      if (!is_fitting_height(instance)) this.end();
      else if (!this.widget) void load_autosize().then((widget) => this.begin(widget));
    });
    instance.autorun(() => {
      // Read only so that this autorun follows the width: at another width the lines break
      // elsewhere.
      instance.current_width();
      this.measure();
    });
    field.addEventListener('blur', () => instance.setTimeout(this.measure, 20));
    instance.on_destroy(() => this.end());
  }

  private begin(widget: Autosize): void {
    const { instance, field } = this;
    // Loading takes time: meanwhile an earlier load may have begun the widget, or the element may
    // be gone.
    if (this.widget || instance.is_destroyed()) return;
    this.widget = widget;
    if (or_throw().kestro_version() >= SINGLE_ROW_VERSION) field.rows = 1;
    widget(field);
    this.styles.observe(field, { attributeFilter: ['style'] });
    instance.wait_for_visible(this.measure);
  }

  private end(): void {
    this.styles.disconnect();
    this.widget?.destroy(this.field);
    this.widget = undefined;
  }
}
