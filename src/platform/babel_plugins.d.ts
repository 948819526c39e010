/**
 * Gives two Babel plugins without types a default export that TypeScript accepts.
 */
declare module '@babel/plugin-transform-block-scoping' {
  const plugin: import('@babel/core').PluginItem;
  export default plugin;
}
declare module '@babel/plugin-transform-async-generator-functions' {
  const plugin: import('@babel/core').PluginItem;
  export default plugin;
}
