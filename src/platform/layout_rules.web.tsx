/*
 * A browser needs neither correction, so children and styles pass through unchanged.
 */
import type { ReactNode } from 'react';
import type { Style } from '@/mobile/styles/rules';

export const LayoutRules = ({ children }: { children: ReactNode }) => children;

export const in_wrapping_row = (style: Style): Style => style;
