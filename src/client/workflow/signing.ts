import { NO_USER } from '@/constants/db';

/** Ids of the open calls in which somebody signs in or out, and of such requests from an earlier run of the app. */
export const signing_calls = new Set<string>();

/**
 * In whose name the user does something now. While he signs in or out the phone can't tell: the session that the
 * request comes with does.
 */
export const named_user = (uid: string): string => (signing_calls.size ? NO_USER : uid);
