import $ from 'jquery';
import { late_import } from './late_import';

/** What must stand before any other module runs. The page's entry imports it first. */
globalThis.kestro_new_reactivity = true;

/** The build has all late imports go through it. */
globalThis.kestro_import = late_import;

/** Code that comes with an app, and its effects, look for jQuery in the global scope. */
Object.assign(globalThis, { $, jQuery: $ });
