/** Adds both pickers to jQuery. */
import 'pickadate/lib/picker.date.js';
import 'pickadate/lib/picker.time.js';
