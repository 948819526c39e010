import $ from 'jquery';

/** What must stand before any other module runs. The page's entry imports it first. */
globalThis.kestro_new_reactivity = true;

/** Code that comes with an app, and its effects, look for jQuery in the global scope. */
Object.assign(globalThis, { $, jQuery: $ });
