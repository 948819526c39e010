import type { BottomTabBarProps } from '@react-navigation/bottom-tabs';
import { createContext } from 'react';

/** The tabs as their navigator has them, for the tab bar alone. */
export type ShownTabs = Pick<BottomTabBarProps, 'state' | 'navigation'>;

export const TabBarContext = createContext<ShownTabs | undefined>(undefined);
