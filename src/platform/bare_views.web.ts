/*
 * Uses React Native's ordinary text and view, which need no extra props.
 */
import type { TextProps } from 'react-native';

export { Text as BareText, View as BareView } from 'react-native';

export const said_of_texts: Pick<TextProps, 'accessible' | 'allowFontScaling' | 'ellipsizeMode'> =
  {};
export const below_text_style = undefined;
