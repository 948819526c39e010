import type { ReactNode } from 'react';
import { experimental_LayoutConformance as LayoutConformance } from 'react-native';
import type { Style } from '@/mobile/styles/rules';

/**
 * In it a phone lays out as a browser does. By itself it lets what may grow fill the screen, also in a
 * view that is as large as its content.
 */
export const LayoutRules = ({ children }: { children: ReactNode }) => (
  <LayoutConformance mode="strict">{children}</LayoutConformance>
);

/**
 * For what stands in a row that wraps: across such a row a phone forgets margins all the same. It heeds
 * `top` at the start of the line, and centres as if both margins were the same.
 */
export function in_wrapping_row(style: Style): Style {
  const above = Number(style.marginTop ?? 0);
  const below = Number(style.marginBottom ?? 0);
  if (style.alignSelf === 'flex-start' && above) return { ...style, top: above };
  if (style.alignSelf !== 'center' || above === below) return style;
  return { ...style, transform: [{ translateY: (above - below) / 2 }] };
}
