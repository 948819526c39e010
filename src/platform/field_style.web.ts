import type { TextStyle } from 'react-native';

/** Without the browser's own frame, and as high as the text. */
export const field_style = { outlineStyle: 'none', fieldSizing: 'content' } as object as TextStyle;
