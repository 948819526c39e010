/*
 * Builds the action that schedules a reminder for a book, and the event that the reminder runs.
 * The first run comes 14 days after scheduling; it sends the mail if its condition holds, then
 * sets the frequency to `never`. That second action has no condition, so the weekly repetition
 * ends even when no mail was sent.
 */
import { one_or_more } from './parts/basics.ts';
import { type Book, is_mine } from './parts/books.ts';
import { option } from './parts/choices.ts';
import {
  type Action,
  type Message,
  recurring_event,
  type Stored,
  text,
  value,
} from './stored_forms.ts';

/**
 * Without messages this is the address itself, for `to`; with `is_not_empty` it is a part of the
 * mail's condition.
 */
const email = (...more: Message[]) => value('CurrentUser', {}, 'email', ...more);

/**
 * Inside the event, the book is the thing for which the workflow runs. It has the same shape as
 * the books of views, so `set_reminder` takes either.
 */
const book: Book = (...fields) => value('CurrentWorkflowItem', {}, ...fields);
/**
 * Further messages apply to the difference, not to the page: at page 200 of 320 they work on 120.
 */
const pages_left = (...more: Message[]) =>
  book('pages_number', { name: 'minus', args: book('page_number') }, ...more);

/**
 * The name `remind` has to stay equal to the id of the event below. What `more` holds comes last,
 * so it can add a condition or replace a default.
 */
const set_reminder = (book: Book, frequency: string, more: Stored = {}): Action => [
  'SetRecurringEvent',
  { recurring_event: 'remind', workflow_thing: book(), frequency, ...more },
];

/** Each book has one reminder. A new page puts it off. */
export const remind_in_two_weeks = (book: Book): Action =>
  set_reminder(book, 'weekly', {
    condition: is_mine(book),
    start_date: value('PageData', { name: 'Current Date/Time' }, { name: 'plus_days', args: 14 }),
  });

/** Reminds a reader of a book that he has begun, once. */
export const remind = recurring_event(
  'remind',
  'custom.book',
  [
    'SendEmail',
    {
      condition: book(
        { name: 'state_option_state' },
        { name: 'equals', args: option('state', 'reading') },
        { name: 'and_', args: email('is_not_empty') },
      ),
      to: email(),
      subject: text('Still reading ', book('title_text'), '?'),
      body: text(
        'For two weeks you have been on page ',
        book('page_number'),
        '. ',
        pages_left(),
        pages_left(...one_or_more(' page is', ' pages are')),
        ' left.',
      ),
    },
  ],
  set_reminder(book, 'never'),
);
