export interface Breakpoint {
  name: string;
  /** Pixels. */
  size: number;
  default: boolean;
  builtin: boolean;
  on_mobile_view?: boolean;
}

const built_in = (name: string, size: number): Breakpoint => ({
  name,
  size,
  default: false,
  builtin: true,
});
const on_view = (name: string, size: number): Breakpoint => ({
  ...built_in(name, size),
  on_mobile_view: true,
});

export const BUILT_IN_PAGE_BREAKPOINTS: Record<string, Breakpoint> = {
  'built-in-mobile': built_in('Mobile', 320),
  'built-in-mobile-landing': built_in('Mobile Landscape', 768),
  'built-in-tablet': built_in('Tablet', 992),
  'built-in-desktop': built_in('Desktop', 1200),
};

export const BUILT_IN_MOBILE_VIEW_BREAKPOINTS: Record<string, Breakpoint> = {
  'built-in-tablet-landscape': on_view('Tablet Landscape', 1360),
  'built-in-tablet-portrait': on_view('Tablet', 1024),
  'built-in-mobile-landscape': on_view('Mobile Landscape', 800),
  'built-in-mobile-portrait': on_view('Mobile', 480),
};
