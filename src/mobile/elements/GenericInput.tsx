import { BottomSheetTextInput } from '@gorhom/bottom-sheet';
import { useContext, useMemo } from 'react';
import type { TextInputProps } from 'react-native';
import { character_limit } from '@/core/core_elements/shared/inputs';
import { input_label } from '@/core/core_elements/shared/inputs/input_label';
import type { ElementInstance } from '@/core/element_instance';
import { KeyboardAwareInput } from '@/native/keyboard';
import { font_style, opacity_style, padding_style, shadow_style } from '@/native/style_hooks';
import { field_style } from '@/platform/field_style';
import { LUID } from '@/u/shared/ids';
import { handleColor } from '../handleColor';
import { useLook } from '../hooks/look';
import { useRoomForKeyboard } from '../scopes/KeyboardContext';
import { SheetContext } from '../scopes/SheetContext';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import { read, type Style } from '../styles/rules';
import { Mover, useStandingRules } from '../styles/standing';
import { useTextEdit } from './text_edit';

type Keyboard = Pick<
  TextInputProps,
  'inputMode' | 'autoCapitalize' | 'autoComplete' | 'autoCorrect' | 'multiline'
>;

interface Props extends Keyboard {
  instance: ElementInstance;
  contentFormat?: string;
}

const look = element_look(
  placement_style,
  background_style,
  border_style,
  opacity_style,
  shadow_style,
);

/** A text field in the look of its element. */
export function GenericInputElement({ instance, ...settings }: Props) {
  // Another instance gets another field: the focus, and what was typed, stay with the last one.
  const key = useMemo(() => LUID(), [instance]);
  return (
    <ElementView instance={instance} look={look}>
      <Field key={key} instance={instance} {...settings} />
    </ElementView>
  );
}

export const input_looks = [look, get_settings, padding_style.get, font_style.get];

const one_line: Style = { ...field_style, flex: 1 };
/** As high as the text where the element follows it, else as high as the element: all of it is tapped. */
const several_lines: Style = {
  ...field_style,
  flexGrow: 1,
  flexShrink: 1,
  textAlignVertical: 'top',
};

function Field({
  instance,
  contentFormat,
  inputMode = 'text',
  autoComplete = 'off',
  ...keyboard
}: Props) {
  useRoomForKeyboard();
  const edit = useTextEdit(instance, contentFormat);
  const { label, ...settings } = useLook(instance, get_settings) ?? no_settings;
  // An empty field is read out with its placeholder as it is.
  const is_told = !edit.value && label === settings.placeholder;
  const { still, way } = useStandingRules(instance, padding_style, font_style);
  const { hasSheetAncestor } = useContext(SheetContext);
  // A sheet keeps clear of the keyboard for inputs of its own kind alone.
  const Input = (
    hasSheetAncestor ? BottomSheetTextInput : KeyboardAwareInput
  ) as typeof KeyboardAwareInput;
  return (
    <>
      <Input
        {...keyboard}
        {...settings}
        {...edit}
        aria-label={is_told ? undefined : label}
        inputMode={inputMode}
        autoComplete={autoComplete}
        secureTextEntry={contentFormat === 'password'}
        style={[keyboard.multiline ? several_lines : one_line, still]}
        testID={instance.toUniqueString()}
      />
      {way && <Mover way={way} view={edit.ref} />}
    </>
  );
}

type Settings = TextInputProps & { label?: string };
const no_settings: Settings = {};

function get_settings(instance: ElementInstance): Settings {
  return {
    label: input_label(instance),
    placeholder: read(instance, 'placeholder'),
    placeholderTextColor: handleColor(read(instance, 'placeholder_color')),
    editable: !read(instance, 'disabled'),
    maxLength: character_limit(instance, read),
  };
}
