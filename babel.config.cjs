const { write_module } = require('./src/platform/late_modules.cjs');

const run_late = (babel) => {
  const write = write_module(babel);
  return {
    // Types are gone by then, and elements have become calls.
    visitor: { Program: { exit: (program, { filename }) => void write(program, filename) } },
  };
};

module.exports = { presets: ['babel-preset-expo'], plugins: [run_late] };
