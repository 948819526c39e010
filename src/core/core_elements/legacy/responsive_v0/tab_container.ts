import type { ElementInstance } from '@/core/element_instance';

/** Each number is given once, as long as the page isn't loaded anew. */
let next_index = 1;

const can_be_reached = (instance: ElementInstance): boolean =>
  instance.supports_message('set_focus') ||
  instance.element.get_related_workflows('ButtonClicked').to_array().length > 0;

/** Has the keyboard go through the children as somebody reads: line by line, from left to right. */
export function tab_container(owner: ElementInstance): void {
  owner.wait_for_visible_lite(() => {
    const children = owner.children.filter(
      (child) => can_be_reached(child) && !child.state('tab_index'),
    );
    for (const line of lines_of(children)) {
      for (const child of line) child.message('add_tab_index', next_index++);
    }
  });
}

const top = ({ element }: ElementInstance) => element.get_top();
const left = ({ element }: ElementInstance) => element.get_left();

/** Whatever begins above the lower edge of the others stands on their line. */
function lines_of(children: readonly ElementInstance[]): ElementInstance[][] {
  const lines: ElementInstance[][] = [];
  let bottom = Number.NEGATIVE_INFINITY;
  for (const child of children.toSorted((a, b) => top(a) - top(b))) {
    if (top(child) > bottom) {
      lines.push([]);
      bottom = Number.NEGATIVE_INFINITY;
    }
    lines.at(-1)?.push(child);
    bottom = Math.max(bottom, top(child) + child.element.get_height());
  }
  return lines.map((line) => line.toSorted((a, b) => left(a) - left(b)));
}
