/** Adds both pickers to jQuery. */
import $ from 'jquery';
import 'pickadate/lib/picker.date.js';
import 'pickadate/lib/picker.time.js';
import type { Picker, PickerField, PickerKind } from './pickers';

/** The widget leaves out the boxes around nothing at all, and then misses them. */
const NOTHING_YET = ' ';

/** A table may have hundreds of pickers, few of which are ever seen: they are drawn when they are first needed. */
function draw_late(kind: PickerKind): void {
  const picker: Picker = ($('<input>') as PickerField)[kind]({})[kind]('picker');
  // The widget gives no other way to what its pickers have in common.
  const common: Picker['component'] = Object.getPrototypeOf(picker.component);
  const { nodes } = common;
  common.nodes = function (is_open) {
    return this.is_needed ? nodes.call(this, is_open) : NOTHING_YET;
  };
  picker.stop();
}
draw_late('pickadate');
draw_late('pickatime');
