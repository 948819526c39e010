import type {
  ApplyDirectly,
  PropertyValues,
} from '@/core/core_elements/core_elements_utilities/web_layer';
import type { ElementInstance } from '@/core/element_instance';
import type { PropertyApplication } from '@/core/property_applications/PropertyApplication';

/** CSS by dashed names. An empty text takes back what was written before. */
export type Css = Record<string, string | number>;

type GetCss = (
  values: PropertyValues,
  instance: ElementInstance | undefined,
  application: PropertyApplication | undefined,
) => Css;

/** Writes the style. What it says of a node for the first time needn't name what is empty. */
export const writes =
  (get_css: GetCss): ApplyDirectly =>
  (values, canvas, instance, application) => {
    const css = get_css(values, instance, application);
    if (values._first_time) for (const name in css) if (css[name] === '') delete css[name];
    canvas.css(css);
  };

export const in_pixels = (value: unknown): string =>
  typeof value === 'number' ? `${value}px` : '';

/** A text as a value of CSS, whatever stands in it. */
export const quoted = (text: string): string =>
  `"${text.replace(/["\\\n\r\f]/g, (found) => `\\${found.charCodeAt(0).toString(16)} `)}"`;
