import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { StyleRecord } from './css_text';
import { written } from './properties';

/** Gives the node of an element that no component draws a style that a component has, and follows it. */
export function keep_styled(
  instance: WebElementInstance,
  canvas: JQuery,
  get_style: (instance: WebElementInstance) => StyleRecord,
): void {
  let last: StyleRecord = {};
  instance.autorun(() => {
    const style = written(get_style(instance));
    const gone = Object.keys(last).filter((name) => !(name in style));
    canvas.css({
      ...Object.fromEntries(gone.map((name) => [name, ''])),
      ...Object.fromEntries(Object.entries(style).map(([name, value]) => [name, value ?? ''])),
    } as JQuery.PlainObject);
    last = style;
  });
}
