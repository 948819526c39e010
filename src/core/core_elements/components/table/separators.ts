/** The line between two axes of a table. */
export interface Separator {
  css: string;
  /** Pixels. */
  width: number;
  color: string;
  style: string;
}

export const separator = (style = 'none', width = 0, color = 'black'): Separator => ({
  css: `${style} ${width}px ${color}`,
  width,
  color,
  style,
});
