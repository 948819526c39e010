import type { BottomTabBarProps } from '@react-navigation/bottom-tabs';
import { createContext } from 'react';

/** The tabs as their navigator has them, for the tab bar alone. */
export const TabBarContext = createContext<BottomTabBarProps | undefined>(undefined);
