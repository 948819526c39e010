/** Widgets that come without types: what pages use of them. */

declare module 'nprogress' {
  interface Line {
    configure(options: { showSpinner?: boolean; template?: string }): Line;
    start(): Line;
    set(fraction: number): Line;
    done(): Line;
  }
  const line: Line;
  export default line;
}
