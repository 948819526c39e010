import calendar, { ICalAttendeeRole, ICalCalendarMethod, ICalEventStatus } from 'ical-generator';
import type { MailedFile } from './mails.ts';

export interface Appointment {
  start: Date;
  end?: Date;
  summary: string;
  description: string;
  location: string;
  /** Addresses, with commas between them. */
  to: string;
  /** What has been sent with the same one is the same appointment, which this one changes. */
  uid: string;
  /** Of several changes the one with the highest number counts. */
  sequence?: number;
  method: string;
  /** An address, or a name with an address: "Ann <ann@example.com>". */
  organizer: string;
  status: string;
}

/** By their names, which authors write in any letters. */
const one_of = <T extends string>(names: Record<string, T>, name: string): T | undefined =>
  Object.values(names).find((one) => one === name.trim().toUpperCase());

/** The number of the minute grows by itself, so that an author need not count his changes. */
const own_sequence = () => Math.floor(Date.now() / 60_000);

const with_name = (address: string): { name: string; email: string } => {
  const [, name = '', email = address] = /^\s*(.*?)\s*<(.+)>\s*$/.exec(address) ?? [];
  return { name: name || email, email: email.trim().replace(/^mailto:/i, '') };
};

/** The file that calendars open. Its times are those of the whole world: each calendar shows its own. */
export function calendar_file(appointment: Appointment): MailedFile {
  const { uid, organizer, sequence, to } = appointment;
  const { start, end, summary, description, location } = appointment;
  const method =
    one_of(ICalCalendarMethod, appointment.method) ??
    (organizer ? ICalCalendarMethod.REQUEST : ICalCalendarMethod.PUBLISH);
  const is_cancelled = method === ICalCalendarMethod.CANCEL;
  const own_status = is_cancelled ? ICalEventStatus.CANCELLED : ICalEventStatus.CONFIRMED;
  const file = calendar({ method, prodId: { company: 'Kestro', product: 'Runtime' } });
  const event = file.createEvent({
    ...{ start, end, summary, location, id: uid || undefined, description: description || null },
    sequence: sequence ?? own_sequence(),
    status: one_of(ICalEventStatus, appointment.status) ?? own_status,
    organizer: organizer ? with_name(organizer) : null,
  });
  // Whoever publishes an appointment invites nobody.
  const invited = method === ICalCalendarMethod.PUBLISH ? [] : to.split(',').filter(Boolean);
  for (const address of invited) {
    event.createAttendee({
      ...with_name(address),
      role: ICalAttendeeRole.REQ,
      rsvp: !is_cancelled,
    });
  }
  return {
    name: 'appointment.ics',
    type: `text/calendar; charset=utf-8; method=${method}`,
    content: file.toString(),
  };
}
