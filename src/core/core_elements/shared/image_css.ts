import type { ElementInstance } from '@/core/element_instance';

/** How a picture fills the box of its element. */
export const element_css = (is_absolute: boolean): Record<string, string | number> => ({
  position: is_absolute ? 'absolute' : 'relative',
  top: 0,
  left: 0,
  display: 'block',
  'margin-top': '',
  'margin-left': '',
  width: '100%',
  height: '100%',
});

/** Keeps a box in the element's node, which is as high as the element's proportions ask. */
export function structure_fixed_aspect_ratio(instance: ElementInstance, canvas: JQuery): void {
  const spacer = canvas.append('<div></div>').children().last();
  instance.autorun(() => {
    const { element } = instance;
    if (!element.has_fixed_aspect_ratio()) {
      spacer.hide();
      return;
    }
    const [height, width] = ['height', 'width'].map((name) =>
      Number(element.get_static_property(`aspect_ratio_${name}`)),
    ) as [number, number];
    spacer.show().css({ position: 'relative', 'padding-top': `${(height / width) * 100}%` });
  });
}
