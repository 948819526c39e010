import DateTimePicker from '@react-native-community/datetimepicker';
import { useState } from 'react';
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
      <DateTimePicker
        {...given}
        value={props.date}
        display={mode === 'time' ? 'spinner' : 'default'}
        onValueChange={(_event, date) => onConfirm(date)}
        onDismiss={onCancel}
      />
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
