import DateTimePicker from '@react-native-community/datetimepicker';
import { useRef, useState } from 'react';
import { Modal, Platform } from 'react-native';
import { PickerDialog } from './picker_dialog';

export interface DatePickerProps {
  mode: 'date' | 'time';
  /** With which it opens. */
  date: Date;
  /** The device's, when none is given. */
  timezone?: string;
  minimum?: Date;
  maximum?: Date;
  color?: string;
  disabled?: boolean;
  onCancel(): void;
  onConfirm(date: Date): void;
}

/** Asks for a date or a time. It is open for as long as it is drawn. */
export function DatePicker({ onCancel, onConfirm, color, disabled, ...props }: DatePickerProps) {
  const [chosen, choose] = useState(props.date);
  const answers = useRef({ onCancel, onConfirm });
  answers.current = { onCancel, onConfirm };
  // The library puts an open dialog back to its first date when it is given another function or date.
  const [dialog] = useState({
    value: props.date,
    onDismiss: () => answers.current.onCancel(),
    onValueChange: (_event: unknown, date: Date) => answers.current.onConfirm(date),
  });
  const { mode, timezone, minimum, maximum } = props;
  const given = {
    mode,
    timeZoneName: timezone,
    minimumDate: minimum,
    maximumDate: maximum,
  };
  // Android brings a dialog of its own.
  if (Platform.OS === 'android') {
    return (
      <DateTimePicker {...given} {...dialog} display={mode === 'time' ? 'spinner' : 'default'} />
    );
  }
  return (
    <Modal transparent animationType="fade" onRequestClose={onCancel}>
      <PickerDialog color={color} onCancel={onCancel} onConfirm={() => onConfirm(chosen)}>
        <DateTimePicker
          {...given}
          value={chosen}
          display={mode === 'time' ? 'spinner' : 'inline'}
          accentColor={color}
          themeVariant="light"
          disabled={disabled}
          onValueChange={(_event, date) => choose(date)}
        />
      </PickerDialog>
    </Modal>
  );
}
