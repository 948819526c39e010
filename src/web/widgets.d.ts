/** Widgets that come without types: what pages use of them. */

declare module 'nprogress' {
  interface Line {
    configure(options: { showSpinner?: boolean; template?: string }): Line;
    start(): Line;
    /**
     * NProgress takes a fraction from 0 to 1, not a percentage; reaching 1 completes the line and
     * fades it out.
     */
    set(fraction: number): Line;
    done(): Line;
  }
  const line: Line;
  export default line;
}

declare module 'inputmask' {
  interface Mask {
    mask(field: HTMLElement): Mask;
    remove(): void;
    opts: Record<string, unknown>;
  }
  const Inputmask: {
    (options: object): Mask;
    format(text: string, options: object): string;
    isValid(text: string, options: object): boolean;
  };
  export default Inputmask;
}

declare module 'autosize' {
  interface Autosize {
    (field: HTMLTextAreaElement): void;
    /**
     * Needed after code assigns the field's value, since that fires no input event for autosize to
     * notice.
     */
    update(field: HTMLTextAreaElement): void;
    destroy(field: HTMLTextAreaElement): void;
  }
  const autosize: Autosize;
  export default autosize;
}

/**
 * Declared without a body, so whatever is imported from these two is typed any.
 */
declare module 'pickadate/lib/picker.date.js';
declare module 'pickadate/lib/picker.time.js';
