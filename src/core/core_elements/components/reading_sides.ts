import { is_rtl } from '@/languages';
import { or_throw } from '@/lib';

/** Where lists and tables begin and end: people may write from right to left. */
export const reading_sides = () =>
  is_rtl(or_throw().app_language())
    ? ({ start: 'right', end: 'left' } as const)
    : ({ start: 'left', end: 'right' } as const);
