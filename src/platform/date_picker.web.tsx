/*
 * Asks for a date or a time with an HTML input inside a modal dialog. The answer is kept as the
 * field's text and becomes a `Date` only on confirming, when its parts are set on the date the
 * dialog was opened with, in the given timezone.
 */
import { useState } from 'react';
import { Modal } from 'react-native';
import { format_date, to_zoned_date } from '@/u/shared/dates';
import type { DatePickerProps } from './date_picker';
import { PickerDialog } from './picker_dialog';

const masks = { date: 'yyyy-mm-dd', time: 'HH:MM' };

/** A dialog with the browser's own field. Like a phone's picker it leaves the other half of the date. */
export function DatePicker({ mode, date, timezone, onConfirm, ...props }: DatePickerProps) {
  const write = (shown?: Date) => shown && format_date(shown, masks[mode], null, timezone);
  const [text, setText] = useState(write(date) ?? '');
  const confirm = () => {
    // `2024-03-05` gives 2024, 3 and 5, and the month becomes 2 because months count from 0.
    // `14:30` gives hour 14 and minute 30.
    const [first = 0, second = 0, day = 0] = text.split(/[-:]/).map(Number);
    const parts =
      mode === 'date'
        ? { year: first, month: second - 1, date: day }
        : { hour: first, minute: second };
    // Confirming an emptied field counts as cancelling.
    if (text) onConfirm(to_zoned_date(date, timezone).set(parts).toDate());
    else props.onCancel();
  };
  return (
    <Modal transparent animationType="fade" onRequestClose={props.onCancel}>
      <PickerDialog {...props} onConfirm={confirm}>
        <input
          type={mode}
          aria-label={mode}
          value={text}
          disabled={props.disabled}
          min={mode === 'date' ? write(props.minimum) : undefined}
          max={mode === 'date' ? write(props.maximum) : undefined}
          onChange={(event) => setText(event.target.value)}
          style={{ font: 'inherit', fontSize: 18, padding: 12, accentColor: props.color }}
        />
      </PickerDialog>
    </Modal>
  );
}
