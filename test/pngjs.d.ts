declare module 'pngjs' {
  /** A picture in memory: four bytes for each pixel. */
  export class PNG {
    readonly width: number;
    readonly height: number;
    readonly data: Uint8Array;
    static readonly sync: { read(file: Uint8Array): PNG };
  }
}
