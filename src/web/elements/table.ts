/*
 * Maps the table and its parts to the components that draw them, each over an empty div. Table
 * alone also has a layout: register creates it, hangs it on the instance, registers it and ties
 * its end to that of the instance. Where initialize runs, it puts a message into the node instead
 * of a table.
 */
import type { OfTypes } from '@/core/core_elements';
import cell from '@/core/core_elements/components/TableCellComponent';
import cross_axis from '@/core/core_elements/components/TableCrossAxisComponent';
import table from '@/core/core_elements/components/TableElementComponent';
import main_axis from '@/core/core_elements/components/TableMainAxisComponent';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { type TableInstance, TableLayout } from './table_layout';

const get_html = () => '<div></div>';

/** The types of tables and of what stands in them. */
export const table_types: OfTypes<WebHalf> = {
  Table: {
    solid_component: table,
    get_html,
    register(given) {
      const instance: TableInstance = given as TableInstance;
      const layout = new TableLayout({ instance });
      // This precedes do_register, so whatever that reads from the instance already finds the
      // layout and the repeating type.
      Object.assign(instance, { table_element_layout: layout, repeating_layout_type: 'Table' });
      layout.do_register();
      instance.on_destroy(() => layout.destroy());
    },
    create_child_skeletons() {},
    /** Only components can keep columns in line. */
    initialize(instance) {
      (instance as TableInstance).drawn_node
        ?.addClass('kestro-legacy-table')
        .html('<span class="incompatible-message">Incompatible: Table Element</span>');
    },
  },
  TableMainAxis: { solid_component: main_axis, get_html },
  TableCrossAxis: { solid_component: cross_axis, get_html },
  TableCell: { solid_component: cell, get_html },
};
