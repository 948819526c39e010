import { createContext } from 'react';
import type { ElementInstance } from '@/core/element_instance';

export interface TabScreen {
  setHidden(hidden: boolean): void;
  tabBarInstance: ElementInstance;
}

/** The tab bar under the view around a component. */
export const TabScreenContext = createContext<TabScreen | undefined>(undefined);
