import { Platform, type TextProps, unstable_NativeText, unstable_NativeView } from 'react-native';

/*
 * The platform's own view and text, without the components that stand around them elsewhere: those
 * translate the names by which browsers know things, such as `aria-label`, and cost as much as the
 * view. Nothing of that kind may be given to these.
 */

export const BareView = unstable_NativeView;
export const BareText = unstable_NativeText;

/** What the component around a text would say. */
export const said_of_texts: Pick<TextProps, 'accessible' | 'allowFontScaling' | 'ellipsizeMode'> = {
  accessible: Platform.OS === 'ios',
  allowFontScaling: true,
  ellipsizeMode: 'tail',
};
/** And what it would set below its style. */
export const below_text_style = { overflow: 'hidden' } as const;
