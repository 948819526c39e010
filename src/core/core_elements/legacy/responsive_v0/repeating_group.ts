import { _get_cell_width, get_min_width } from '@/core/core_elements/shared/repeating_groups';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { LegacyElementModification } from './element_modifications';
import { OlderList } from './lists/older_list';
import { type OlderListInstance, OlderListLayout } from './lists/older_list_layout';

/** A list of an older page: it turns its pages, goes on as somebody scrolls, or shows all its items. */
export const repeating_group: LegacyElementModification = {
  register(instance) {
    const layout = new OlderListLayout({ instance });
    Object.assign(instance, {
      repeating_group_layout: layout,
      repeating_layout_type: 'RepeatingGroup',
    });
    layout.do_register();
    instance.on_destroy(() => layout.destroy());
  },

  initialize(given) {
    const instance = given as OlderListInstance;
    const { repeating_group_layout: layout } = instance;
    const shows_items = instance.run_mode() || instance.responsive_mode();
    if (!shows_items) instance.drawn_node?.append('<div class="list-item"></div>');
    if (instance.thumbnail_mode()) instance.mark_children_drawn();
    if (!shows_items || !layout) return;
    instance.wait_for_visible_lite(() => {
      layout.list = new OlderList(instance, layout);
      layout.list.begin();
    });
  },

  get_container_width: _get_cell_width,
  additional_data: { notify_width: fit_to_width },
};

/** Chooses as many columns as have room in the width, and lets them fill it. */
function fit_to_width(given: WebElementInstance, width?: number): void {
  const instance = given as OlderListInstance;
  const { element, repeating_group_layout: layout } = instance;
  // On newer pages the browser does that.
  if (!(layout instanceof OlderListLayout) || element.get_static_property('fixed_width')) return;
  const { grid, list } = layout;
  if (!grid.is_row && width) {
    const target = wanted_width(instance, width, (columns) => grid.share(width, columns));
    grid.choose_columns(target ? Math.max(Math.floor(width / target), 1) : 1);
    grid.given_width = width;
  }
  list?.restyle();
}

/** Of a cell. Nothing where there is to be one column, however wide it gets. */
function wanted_width(
  { element }: OlderListInstance,
  width: number,
  share: (columns: number) => number,
): number | undefined {
  const columns: number = element.get_static_property('columns') ?? 1;
  if (columns === 1 && !element.get_static_property('allow_more_than_one_colum')) return undefined;
  const least = get_min_width(element);
  if (share(columns) < least) return least;
  return width > element.get_width() ? _get_cell_width(element) : share(columns);
}
