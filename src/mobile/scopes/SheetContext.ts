import { createContext } from 'react';

/** The sheet around a component. */
export const SheetContext = createContext({ hasSheetAncestor: false, sheetId: '' });
