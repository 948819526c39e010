/** The part of the font library that the example needs. */
declare module 'opentype.js' {
  interface Command {
    type: string;
    x1?: number;
    y1?: number;
    x2?: number;
    y2?: number;
    x?: number;
    y?: number;
  }
  export interface Font {
    getAdvanceWidth(text: string, size: number): number;
    /** 0 for a letter that it lacks. */
    charToGlyphIndex(letter: string): number;
    getPath(text: string, x: number, y: number, size: number): { commands: Command[] };
  }
  const opentype: { parse(file: ArrayBufferLike): Font };
  export default opentype;
}
