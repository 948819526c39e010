import { createContext } from 'react';

interface ListSizing {
  onContentSizeChange: (width: number, height: number) => void;
}

/** Who wants to know how large the content of the list is: a sheet that the list fills. */
export const ListSizingContext = createContext<ListSizing | undefined>(undefined);
