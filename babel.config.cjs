const { ask_for_late_animations } = require('./src/platform/late_animations.cjs');
const { ask_for_late_zones } = require('./src/platform/late_zones.cjs');
const { write_module } = require('./src/platform/late_modules.cjs');

const run_late = (babel) => {
  const ask = ask_for_late_animations(babel);
  const ask_zones = ask_for_late_zones(babel);
  const write = write_module(babel);
  return {
    visitor: {
      Program: {
        // Types are gone by then, and elements have become calls.
        exit(program, { filename }) {
          ask(program, filename);
          ask_zones(program, filename);
          write(program, filename);
        },
      },
    },
  };
};

module.exports = { presets: ['babel-preset-expo'], plugins: [run_late] };
