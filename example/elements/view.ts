import { by_id, type Identified, type Stored } from '../app/stored_forms.ts';

/** Elements by id, the first above the others; what an element holds stands under `elements`. */
export type Elements = Record<string, Stored & { type: string; elements?: Elements }>;

interface View extends Stored {
  id: string;
  name: string;
}

/** A view of its own for an element type; `more` may hold its workflows. */
export const view = (type: string, elements: Elements, more: Stored = {}): View => ({
  id: type,
  name: type,
  type: 'Page',
  is_mobile_view: true,
  properties: {
    title: type,
    container_layout: 'column',
    element_version: 5,
    responsive_version: 1,
    use_gap: true,
    row_gap: 16,
    padding_top: 20,
    padding_left: 20,
    padding_right: 20,
  },
  elements: in_order(elements),
  ...more,
});

const in_order = (elements: Elements): Record<string, Identified> =>
  by_id(
    ...Object.entries(elements).map(
      ([id, { properties, elements: inside, ...element }], index) => ({
        id,
        default_name: id,
        properties: { order: index + 1, ...(properties as Stored) },
        ...(inside && { elements: in_order(inside) }),
        ...element,
      }),
    ),
  );
