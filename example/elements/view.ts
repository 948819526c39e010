import { type Elements, in_order, type Stored } from '../app/stored_forms.ts';

interface View extends Stored {
  id: string;
  name: string;
}

/** A view of its own for an element type; `more` may hold its workflows. */
export const view = (
  type: string,
  elements: Elements,
  more: Stored = {},
  properties: Stored = {},
): View => ({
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
    ...properties,
  },
  elements: in_order(elements),
  ...more,
});

/** In a page an element has another id than in the view. */
const for_page = (elements: Elements): Elements =>
  Object.fromEntries(
    Object.entries(elements).map(([id, { elements: inside, ...element }]) => [
      `page_${id}`,
      { ...element, ...(inside && { elements: for_page(inside) }) },
    ]),
  );

/** The same as a page of the web. */
export const page = (type: string, elements: Elements, more: Stored = {}): View =>
  view(type, for_page(elements), { id: `page_${type}`, is_mobile_view: false, ...more });
