import { createContext } from 'react';

export const in_no_short_list = { hasShortListParent: false };

/** Whether a cell stands in a short list, where it is as high as its content. */
export const ShortListContext = createContext(in_no_short_list);
