/*
 * Runs in the built app of a phone before all modules. Metro makes three objects and an entry of a table
 * for each module of the bundle, also for the two thirds that the first view doesn't need, and the engine
 * moves them all about when it first clears its memory. Here a module is only noted, and defined when
 * somebody first asks for it, as Metro does with the modules of a segment.
 */
if (!__DEV__) {
  const define = global.__d;
  const factories = [];
  const dependencies = [];
  global.__d = (factory, id, needed) => {
    factories[id] = factory;
    dependencies[id] = needed;
  };
  global.__registerSegment(0, (id) => {
    if (!factories[id]) return;
    define(factories[id], id, dependencies[id]);
    factories[id] = undefined;
    dependencies[id] = undefined;
  });
}
