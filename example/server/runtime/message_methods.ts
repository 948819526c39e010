/*
 * Carries out the workflow steps that write to people: each method turns the step's properties
 * into plain data and hands that to the host. Both kinds of mail pass through `send`, which holds
 * back those without an address. An appointment is first checked and gathered by `event_of`, then
 * attached as a file.
 */
import { MINUTE_MS } from '@/constants/time';
import type { AuthorValue } from '@/lang/contracts/values';
import { owner_error } from '@/logger';
import { OwnerError } from '@/u/shared/errors';
import { type CalendarEvent, calendar_file } from '../messages/calendar_file.ts';
import type { Mail } from '../messages/mails.ts';
import { text } from './account_methods.ts';
import type { ServerMethods, Step } from './methods.ts';

/**
 * What has no `all` becomes a list of one, even null, so callers have to sort out empty entries
 * themselves.
 */
const items = (value: AuthorValue): AuthorValue[] => value?.all?.() ?? [value];
const texts = (value: AuthorValue): string[] =>
  items(value).filter((one) => typeof one === 'string' && one);

/** As a text shows it: the addresses of a list stand side by side. */
function shown({ action, properties, context }: Step, name: string): string {
  const value: AuthorValue = properties[name];
  const is_plain = typeof value !== 'object' || value === null;
  if (is_plain) return text(value);
  return text(action.property(name).get_eval_value().runmode_display(value, context));
}

/** The workflow goes on: an order counts, also when nobody is written to. */
function send(mail: Mail, { action, host }: Step): void {
  // Blanks count as no address, but a cc or bcc alone is enough to send.
  if ([mail.to, mail.cc, mail.bcc].some((addresses) => addresses?.trim())) host.send(mail);
  else {
    const display = `${action.display()}: there is nobody to write to, so no mail was sent`;
    owner_error('mail without address', { display });
  }
}

/** A number counts minutes. A length of time that the app has worked out is one already. */
function end_of({ action, properties }: Step): Date | undefined {
  // With `specify_length` a given `end` is ignored. A number of 90 adds 90 × 60,000 ms; an
  // interval of 60,000 is added as it stands, one minute. Without a length, the end is the start.
  const { start, end, specify_length, event_length } = properties;
  if (!specify_length) return end ?? undefined;
  const is_interval = action.property('event_length').get_eval_value()?.id() === 'dateinterval';
  return new Date(start.getTime() + Number(event_length ?? 0) * (is_interval ? 1 : MINUTE_MS));
}

function event_of(step: Step): CalendarEvent {
  const { start, summary, event_description, location } = step.properties;
  const { SEQUENCE, UID, METHOD, ORGANIZER, STATUS } = step.properties;
  // Has to come before `end_of`, which calls `start.getTime()`.
  if (!start) throw new OwnerError('An appointment needs a start');
  const end = end_of(step);
  // An end equal to the start passes, as does none at all.
  if (end && end < start) throw new OwnerError('An appointment ends before it begins');
  return {
    start,
    end,
    summary: text(summary),
    description: text(event_description),
    location: text(location),
    to: shown(step, 'to'),
    uid: text(UID),
    sequence: SEQUENCE ?? undefined,
    method: text(METHOD),
    organizer: text(ORGANIZER),
    status: text(STATUS),
  };
}

export const message_methods: ServerMethods = {
  send_email(step) {
    const { different_reply_to, list_of_attachments } = step.properties;
    // `shown` gives '' for an empty field; `|| undefined` turns that into a field that is not set.
    const mail = {
      to: shown(step, 'to'),
      subject: shown(step, 'subject'),
      body: shown(step, 'body'),
      cc: shown(step, 'cc') || undefined,
      bcc: shown(step, 'bcc') || undefined,
      sender_name: shown(step, 'sender_name') || undefined,
      attachments: texts(list_of_attachments),
      reply_to: different_reply_to ? shown(step, 'replyTo') : undefined,
    };
    send(mail, step);
  },
  send_ical_by_email(step) {
    const { sender_name, summary, body } = step.properties;
    const mail = {
      to: shown(step, 'to'),
      subject: text(summary),
      body: text(body),
      sender_name,
      files: [calendar_file(event_of(step))],
    };
    send(mail, step);
  },
  send_push_notification({ properties: { title, subtitle, body, devices }, host }) {
    // Entries that are not things drop out, and the Set keeps a device that is listed twice from
    // getting the message twice. The host is given ids, not tokens, so no token passes through the
    // workflow.
    const ids = items(devices).flatMap((device) => (device?._type?.() ? [device._id()] : []));
    host.push([...new Set<string>(ids)], {
      title: text(title),
      body: text(body),
      subtitle: text(subtitle) || undefined,
    });
  },
};
