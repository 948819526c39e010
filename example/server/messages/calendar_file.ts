import calendar, { ICalAttendeeRole, ICalCalendarMethod, ICalEventStatus } from 'ical-generator';
import { MINUTE_MS } from '../../../src/constants/time.ts';
import type { MailedFile } from './mails.ts';

export interface CalendarEvent {
  start: Date;
  end?: Date;
  summary: string;
  description: string;
  location: string;
  /** Addresses, with commas between them. */
  to: string;
  /** What has been sent with the same one is the same event, which this one changes. */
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
const own_sequence = () => Math.floor(Date.now() / MINUTE_MS);

const with_name = (text: string): { name: string; email: string } => {
  const address = text.trim();
  const [, name = '', email = address] = /^([^<]*)<(.+)>$/.exec(address) ?? [];
  const bare_name = name.trim().replace(/^"|"$/g, '');
  return { name: bare_name || email.trim(), email: email.trim().replace(/^mailto:/i, '') };
};

/** A name in quotation marks may have a comma of its own. */
const addresses_in = (list: string): string[] =>
  (list.match(/("[^"]*"|[^,])+/g) ?? []).filter((address) => address.trim());

/** The file that calendars open. Its times are those of the whole world: each calendar shows its own. */
export function calendar_file(told: CalendarEvent): MailedFile {
  const { uid, organizer, sequence, to } = told;
  const { start, end, summary, description, location } = told;
  const method =
    one_of(ICalCalendarMethod, told.method) ??
    (organizer ? ICalCalendarMethod.REQUEST : ICalCalendarMethod.PUBLISH);
  const is_cancelled = method === ICalCalendarMethod.CANCEL;
  const own_status = is_cancelled ? ICalEventStatus.CANCELLED : ICalEventStatus.CONFIRMED;
  const file = calendar({ method, prodId: { company: 'Kestro', product: 'Runtime' } });
  const event = file.createEvent({
    start,
    end,
    summary,
    location,
    description: description || null,
    // It stands in the file as it is, where another line would say something else.
    id: uid.replace(/\s+/g, ' ') || undefined,
    sequence: sequence ?? own_sequence(),
    status: one_of(ICalEventStatus, told.status) ?? own_status,
    organizer: organizer.trim() ? with_name(organizer) : null,
  });
  // Whoever publishes an event invites nobody.
  const invited = method === ICalCalendarMethod.PUBLISH ? [] : addresses_in(to);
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
