/*
 * In the built app of a phone all modules stand in one function, which defines a module when somebody
 * first asks for it, as Metro does with the modules of a segment. Metro's own bundle makes a function and
 * a list for each module before the first one runs, also for those that the first view doesn't need.
 */
const start =
  '__registerSegment(0, (id) => define_late(id)); var define_late = function (id) { switch (id) {';

const script = (code) => ({
  path: 'define_late',
  dependencies: new Map(),
  getSource: () => Buffer.from(code),
  output: [{ type: 'js/script/virtual', data: { code, lineCount: 1, map: [] } }],
});

/** Around Metro's serializer. All that it adds stands at the ends of lines, so source maps stay right. */
const define_late = (serialize) => (entry, scripts, graph, options) => {
  const { platform, dev } = graph.transformOptions;
  if (platform === 'web' || dev) return serialize(entry, scripts, graph, options);
  const modules = Array.from(graph.dependencies.values(), (module) => ({
    module,
    id: options.createModuleId(module.path),
  })).sort((a, b) => a.id - b.id);
  const dependencies = modules.map(({ module }, place) => {
    const next = modules[place + 1];
    // No round bracket: behind the last one Metro looks for none when it adds the module's number.
    const rest = next ? `return;case ${next.id}:` : '}};';
    const output = module.output.map(({ type, data }) => ({
      type,
      data: { ...data, code: data.code + rest },
    }));
    return [module.path, { ...module, output }];
  });
  return serialize(
    entry,
    [...scripts, script(`${start}case ${modules[0].id}:`)],
    { ...graph, dependencies: new Map(dependencies) },
    options,
  );
};

module.exports = { define_late };
