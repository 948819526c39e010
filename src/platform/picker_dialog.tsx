/*
 * Fills its place with a dimmed backdrop and centres a dialog there, with the given children above
 * two buttons. It keeps no chosen value and doesn't close itself: it reports confirming or
 * cancelling, and its owner does the rest. A press on the backdrop counts as cancelling, too.
 */
import { type ReactNode, useRef } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';

interface Props {
  /**
   * Colours Confirm alone. When it is left out, `Choice` uses its own default, as it does for
   * Cancel.
   */
  color?: string;
  onCancel(): void;
  onConfirm(): void;
  children: ReactNode;
}

/** Whatever something is chosen with, above the view that wants it. */
export function PickerDialog({ color, onCancel, onConfirm, children }: Props) {
  /** The press that has opened the dialog may end over it. */
  const began_here = useRef(false);
  // The backdrop's pressable comes before the dialog, so the dialog lies over it and presses there
  // don't cancel. Screen readers aren't told of it, as they have the Cancel button.
  return (
    <View style={styles.backdrop}>
      <Pressable
        style={StyleSheet.absoluteFill}
        aria-hidden
        onPressIn={() => {
          // A press that began before the dialog was there never sets this, so its end doesn't
          // cancel.
          began_here.current = true;
        }}
        onPress={() => began_here.current && onCancel()}
      />
      <View style={styles.dialog} role="dialog" aria-modal>
        {children}
        <View style={styles.buttons}>
          <Choice text="Cancel" onPress={onCancel} />
          <Choice text="Confirm" color={color} is_main onPress={onConfirm} />
        </View>
      </View>
    </View>
  );
}

interface ChoiceProps {
  text: string;
  color?: string;
  is_main?: boolean;
  onPress(): void;
}

const Choice = ({ text, color = '#1F1F1F', is_main = false, onPress }: ChoiceProps) => (
  <Pressable role="button" style={styles.button} onPress={onPress}>
    <Text style={[styles.text, { color }, is_main && styles.main]}>{text}</Text>
  </Pressable>
);

const styles = StyleSheet.create({
  backdrop: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 20,
    backgroundColor: 'rgba(0, 0, 0, 0.4)',
  },
  dialog: {
    minWidth: 280,
    maxWidth: 400,
    padding: 16,
    gap: 8,
    borderRadius: 16,
    backgroundColor: '#FFFFFF',
  },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 8 },
  button: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 12 },
  text: { fontSize: 16 },
  main: { fontWeight: '600' },
});
