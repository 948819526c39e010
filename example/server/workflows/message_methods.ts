/*
 * Carries out the workflow steps that send somebody a message: a mail, a mail with a calendar
 * file, or a push notification. The values of a step may be single, a list or empty, so they are
 * first brought into plain lists and texts. What comes of it is handed to the step's host, and the
 * workflow gets no result back.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { OwnerError } from '@/u/shared/errors';
import { type CalendarEvent, calendar_file } from '../calendar_file.ts';
import { text } from './account_methods.ts';
import type { ServerMethods, Step } from './methods.ts';

/**
 * A value that is no list becomes a list of one. An empty value gives `[null]` or `[undefined]`,
 * which the callers filter out.
 */
const items = (value: AuthorValue): AuthorValue[] => value?.all?.() ?? [value];
const texts = (value: AuthorValue): string[] =>
  items(value).filter((one) => typeof one === 'string' && one);

const MINUTE = 60_000;

/** A number counts minutes. A length of time that the app has worked out is one already. */
function end_of({ action, properties }: Step): Date | undefined {
  const { start, end, specify_length, event_length } = properties;
  if (!specify_length) return end ?? undefined;
  // The evaluated value tells its type, which the bare number in `event_length` no longer does. A
  // plain 90 adds 90 * 60,000 = 5,400,000 ms, while an interval is added as it is. An empty length
  // makes the end equal to the start.
  const is_interval = action.property('event_length').get_eval_value()?.id() === 'dateinterval';
  return new Date(start.getTime() + Number(event_length ?? 0) * (is_interval ? 1 : MINUTE));
}

function event_of(step: Step): CalendarEvent {
  const { to, start, summary, event_description, location } = step.properties;
  const { SEQUENCE, UID, METHOD, ORGANIZER, STATUS } = step.properties;
  // This comes before `end_of`, which calculates with the start.
  if (!start) throw new OwnerError('An appointment needs a start');
  const end = end_of(step);
  // An end equal to the start passes.
  if (end && end < start) throw new OwnerError('An appointment ends before it begins');
  return {
    start,
    end,
    summary: text(summary),
    description: text(event_description),
    location: text(location),
    to: text(to),
    uid: text(UID),
    sequence: SEQUENCE ?? undefined,
    method: text(METHOD),
    organizer: text(ORGANIZER),
    status: text(STATUS),
  };
}

export const message_methods: ServerMethods = {
  send_email({ properties, host }) {
    const { to, cc, bcc, replyTo, different_reply_to, sender_name } = properties;
    const { subject, body, list_of_attachments } = properties;
    host.send({
      to: to ?? '',
      subject: subject ?? '',
      body: body ?? '',
      cc,
      bcc,
      sender_name,
      attachments: texts(list_of_attachments),
      reply_to: different_reply_to ? replyTo : undefined,
    });
  },
  send_ical_by_email(step) {
    const { to, sender_name, summary, body } = step.properties;
    // The event is built before `send` is called, so an appointment that `event_of` refuses sends
    // no mail. `body` is the text of the mail; the calendar file has `event_description`.
    step.host.send({
      to: text(to),
      subject: text(summary),
      body: text(body),
      sender_name,
      files: [calendar_file(event_of(step))],
    });
  },
  send_push_notification({ properties: { title, subtitle, body, devices }, host }) {
    // Entries that are not things, an empty value among them, are left out.
    const ids = items(devices).flatMap((device) => (device?._type?.() ? [device._id()] : []));
    // A device that is listed twice is told once.
    host.push([...new Set<string>(ids)], {
      title: text(title),
      body: text(body),
      subtitle: text(subtitle) || undefined,
    });
  },
};
