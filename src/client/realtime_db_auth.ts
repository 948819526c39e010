/*
 * Signs the page in at a realtime database with a token from a cookie, and holds back the
 * database's root until that has succeeded. `reauth` reads the cookie and turns on `is_signed_in`,
 * for which `get_firebase` waits, so the two may be called in either order. `last` lets calls with
 * the same token share one attempt.
 */
import client_config from '@/client_config';
import { or_throw } from '@/lib';
import { cookies_enabled, readCookie } from '@/u/client_storage';
import { PromiseClass, Switch, WaitFor } from '@/u/shared/async/k_async';
import { ExpectedError } from '@/u/shared/errors';
import { firebase_cookie_name } from './cookie_names';

/** What a page may bring along to hear of the server's workflows. Most pages don't. */
interface RealtimeLibrary {
  initializeApp(config: object): void;
  database(): { ref(): object };
  auth(): {
    signInWithCustomToken(token: string): Promise<unknown>;
    currentUser: { getIdTokenResult(): Promise<{ expirationTime: string }> } | null;
  };
}

const DATABASE = 'firebase_workflow';

/**
 * Read once, at loading: a library that the page brings later is not noticed.
 */
const library = (globalThis as { firebase?: RealtimeLibrary }).firebase;
library?.initializeApp(client_config.firebase_app_config);

const is_signed_in = new Switch(`${DATABASE} ready key`);
let last: { token: string; signed_in: PromiseClass<void> } | undefined;

const the_library = (): RealtimeLibrary => {
  if (!library) throw new ExpectedError('This page has no realtime database');
  return library;
};

/** The root of the database, once somebody has signed in. */
export function get_firebase(): PromiseClass<object> {
  const found = new PromiseClass<object>(undefined, 'get workflow firebase');
  WaitFor(is_signed_in, () => found.resolve(the_library().database().ref()));
  return found;
}

/** Signs in with the token that the server has left in a cookie, once with each. */
export function reauth(): PromiseClass<void> {
  const signed_in = new PromiseClass<void>(undefined, 'reauthing to firebase');
  // This rejects with a plain string, the missing cookie below with an `ExpectedError`, so a
  // handler can't count on a `message`.
  if (!cookies_enabled()) {
    signed_in.reject('cookies disabled');
    return signed_in;
  }
  const cookie_name = firebase_cookie_name(or_throw().appname(), DATABASE);
  const token = readCookie(cookie_name);
  if (token === null) {
    const message = 'Reauthed to firebase but cookie did not contain a valid token';
    signed_in.reject(new ExpectedError(message, { cookie_name, token, cookieEnabled: true }));
    return signed_in;
  }
  if (last?.token === token) return last.signed_in;
  // Set before the sign-in starts, so that a second call in the meantime finds it.
  last = { token, signed_in };
  sign_in(token).then(
    () => {
      console.log(`authorized successfully for ${DATABASE}`);
      is_signed_in.turn_on();
      signed_in.resolve();
    },
    (failure) => {
      // Forgotten after a failure, so that the same token can be tried again.
      last = undefined;
      signed_in.reject(failure);
    },
  );
  return signed_in;
}

/**
 * Being async, it turns the error of a missing library into a rejection, which `reauth` passes on.
 */
async function sign_in(token: string): Promise<void> {
  await the_library().auth().signInWithCustomToken(token);
}

/** In milliseconds since 1970. */
export async function get_token_expiration(): Promise<number | undefined> {
  const token = await the_library().auth().currentUser?.getIdTokenResult();
  // Undefined while nobody is signed in; otherwise '1970-01-01T00:00:01Z' would give 1000.
  return token && Date.parse(token.expirationTime);
}
