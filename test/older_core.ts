/** In place of the runtime's own decision: these tests run on the older reactive core. */
export const enable_new_autorun = false;
