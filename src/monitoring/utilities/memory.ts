/** The figures of the script heap, under the names by which the platform reports them. */
interface HeapFigures {
  jsHeapSizeLimit: number;
  totalJSHeapSize: number;
  usedJSHeapSize: number;
}

export interface MemoryInfo extends HeapFigures {
  /** Of the limit. */
  usedRatio: number;
  /** Milliseconds since the page was first drawn. */
  sessionLifetime?: number;
}

/** Null where the platform reports no figures. */
export function getMemoryInfo(): MemoryInfo | null {
  const { memory } = (globalThis.performance ?? {}) as { memory?: HeapFigures };
  if (!memory) return null;
  const { jsHeapSizeLimit, totalJSHeapSize, usedJSHeapSize } = memory;
  const drawn = globalThis.render_end_timestamp;
  return {
    jsHeapSizeLimit,
    totalJSHeapSize,
    usedJSHeapSize,
    usedRatio: usedJSHeapSize / jsHeapSizeLimit,
    ...(drawn !== undefined && { sessionLifetime: Date.now() - drawn }),
  };
}
