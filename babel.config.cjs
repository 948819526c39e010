const { write_module } = require('./src/platform/late_modules.cjs');

const run_late = (babel) => {
  const write = write_module(babel);
  return {
    visitor: {
      // Types are gone by then, and elements have become calls.
      Program: { exit: (program, { filename }) => write(program, filename) },
    },
  };
};

module.exports = { presets: ['babel-preset-expo'], plugins: [run_late] };
