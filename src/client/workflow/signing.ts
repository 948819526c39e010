import { NO_USER } from '@/constants/db';
import { or_throw } from '@/lib';

/** Ids of the open calls in which somebody signs in or out, and of such requests from an earlier run of the app. */
export const signing_calls = new Set<string>();

/**
 * In whose name something is done now. While somebody signs in or out the phone can't tell: the session that
 * the request comes with does.
 */
export const named_user = (): string =>
  signing_calls.size ? NO_USER : or_throw().current_user()._id();
