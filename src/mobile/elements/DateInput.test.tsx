// @vitest-environment happy-dom
import '@/mobile/prelude';
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { ElementInstance } from '@/core/element_instance';
import type { DatePickerProps } from '@/platform/date_picker';
import { draw, settle } from '../../../test/draw';
import { open_view } from '../../../test/world';
import { DateInputElement } from './DateInput';

/**
 * Vitest moves `vi.mock` above the imports, and a hoisted object is there just as early. It holds
 * the props with which the picker was last drawn, so that a test can answer in the user's place.
 */
const picker = vi.hoisted(() => ({ open: undefined as DatePickerProps | undefined }));
vi.mock('@/platform/date_picker', () => ({
  DatePicker(props: DatePickerProps) {
    picker.open = props;
    return null;
  },
}));
// A tap on the input, which the gesture library can't feel here.
vi.mock('../elementWrapper', () => ({
  ElementWrapper: ({
    gestureCallback,
    children,
  }: {
    gestureCallback(): void;
    children: object;
  }) => (
    <>
      <button type="button" onClick={gestureCallback} />
      {children}
    </>
  ),
}));

/**
 * Day and time are in UTC, while the input works in Paris, which is an hour ahead on these days.
 * So `04T23:00` is the midnight with which 5 March begins there.
 */
const at = (time: string) => new Date(`2026-03-${time}Z`);

// In the third row the limit is 18:00 on the 5th. The midnight of that day lies before it, but the
// day is the limit's own, so midnight stands. In the fourth, the 3rd is an earlier day and becomes
// the limit itself.
test.each<[string, object, chosen: string, given: string]>([
  ['a day is its midnight', {}, '05T14:20', '04T23:00'],
  ['a date with a time keeps it', { content: +at('02T08:30') }, '05T08:30', '05T08:30'],
  ['a day begins before a limit within it', { min_date: +at('05T18:00') }, '05T14:20', '04T23:00'],
  ['a day too early is the first', { min_date: +at('05T18:00') }, '03T14:20', '05T18:00'],
  ['a day too late is the last', { max_date: +at('05T18:00') }, '06T14:20', '05T18:00'],
  ['a time is the minute that was picked', { input_type: 'time' }, '05T14:20:57', '05T14:20'],
])('%s', async (_, properties, chosen, given) => {
  const { children } = open_view(
    { date: { type: 'DateInput', properties: { input_type: 'date', ...properties } } },
    {
      definitions: { 'Element:DateInput': registered_elements.DateInput },
      lib: {
        current_timezone: () => 'Europe/Paris',
        element: { emit: vi.fn() } as never,
        kestro_version: () => 30,
        workflow: {},
      },
    },
  );
  const [input] = children as [ElementInstance];
  const { place } = await draw(<DateInputElement instance={input} />);
  await act(async () => place.querySelector('button')?.click());
  // The picker exists only after the tap has been drawn, which is why the two steps have an `act`
  // each.
  await act(async () => picker.open?.onConfirm(at(chosen)));
  await settle();
  expect(input.state('value')).toEqual(at(given));
});
