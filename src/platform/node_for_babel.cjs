/*
 * Of Node's "path" and "assert", what Babel needs on a phone, where it knows no files: `metro.config` puts
 * this in place of both.
 */
module.exports = Object.assign(() => {}, {
  resolve: (...names) => names.at(-1),
  basename: (name) => name,
  extname: () => '',
});
