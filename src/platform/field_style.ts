import type { TextStyle } from 'react-native';

/** What makes a text field look like that of a phone. */
export const field_style: TextStyle = {};
