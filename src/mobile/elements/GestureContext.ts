import { createContext } from 'react';
import type { ElementInstance } from '@/core/element_instance';

interface CellGestures {
  gestureCallback: (cell: ElementInstance) => void;
  gestureType: 'tap';
}

/** How a list hears of what the user does to its cells. */
export const GestureContext = createContext<CellGestures | undefined>(undefined);
