/*
 * On a page of the older layout each element has the place where its author drew it. The editor stores
 * beside them what the page needs to know when it gets another width: these functions do so for pages
 * that are written by hand.
 */
import type { Elements, Stored } from './stored_forms.ts';

interface Place {
  left: number;
  top: number;
  width: number;
  height: number;
}

const place_of = (elements: Elements, id: string) =>
  elements[id]?.properties as Place & { min_width?: number; zindex?: number };
const right = ({ left, width }: Place) => left + width;
const bottom = ({ top, height }: Place) => top + height;

function around(places: readonly Place[]): Place {
  const left = Math.min(...places.map((place) => place.left));
  const top = Math.min(...places.map((place) => place.top));
  const width = Math.max(...places.map(right)) - left;
  return { left, top, width, height: Math.max(...places.map(bottom)) - top };
}

/** The elements of a box push each other down. */
const pushing = (ids: readonly string[], at: number) => ({
  ...(at > 0 && { pushed_by: [ids[at - 1]] }),
  ...(at < ids.length - 1 && { pushes: [ids[at + 1]] }),
});

/** Lines of boxes, and in each box ids from top to bottom. `more` is for single elements and boxes. */
export function flowing(
  page_width: number,
  elements: Elements,
  lines: string[][][],
  more: Record<string, Stored> = {},
): Stored {
  const index = { elements: {} as Stored, boxes: {} as Stored, lines: {} as Stored };
  let end = 0;
  lines.forEach((boxes, line_idx) => {
    const drawn = boxes.map((ids) => around(ids.map((id) => place_of(elements, id))));
    const line = around(drawn);
    index.lines[line_idx] = {
      boxes: { ...boxes.map((_, at) => `${line_idx}_${at}`) },
      boxes_length: boxes.length,
      top_margin: line.top - end,
      bottom: bottom(line),
    };
    end = bottom(line);
    let before = 0;
    boxes.forEach((ids, at) => {
      const box = drawn[at] as Place;
      const box_id = `${line_idx}_${at}`;
      index.boxes[box_id] = {
        box_id,
        line_idx,
        first: ids[0],
        contains: ids,
        bottoms: ids.slice(-1),
        iw: box.width,
        ih: box.height,
        left_margin: box.left - before,
        right_margin: page_width - right(box),
        ...more[box_id],
      };
      before = right(box);
      ids.forEach((id, inside) => {
        const { left, top, width, height, min_width = 30, zindex } = place_of(elements, id);
        index.elements[id] = {
          box: box_id,
          iw: width,
          ih: height,
          il: left - box.left,
          it: top - box.top,
          iz: zindex ?? 2,
          mw: (width * min_width) / 100,
          ...pushing(ids, inside),
          ...more[id],
        };
      });
    });
  });
  return { ...index, lines_length: lines.length };
}

/** Elements that keep their places: columns of those that push each other down. */
export const fixed_places = (
  elements: Elements,
  columns: string[][],
  more: Record<string, Stored> = {},
): Stored => ({
  ...Object.fromEntries(
    columns.flatMap((ids) =>
      ids.map((id, at) => {
        const { left, top, width, height, zindex } = place_of(elements, id);
        const drawn = { iw: width, ih: height, il: left, it: top, iz: zindex ?? 2 };
        return [id, { ...drawn, ...pushing(ids, at), ...more[id] }];
      }),
    ),
  ),
  container_bottoms: columns.flatMap((ids) => ids.slice(-1)),
});
