import { book_talk, book_talk_id } from './book_talk.ts';
import { stars, stars_id } from './stars.ts';

/** What the app's author has installed. */
export const plugins = { [stars_id]: stars, [book_talk_id]: book_talk };

/** For the app's settings: the version of each. */
export const plugin_versions = { [stars_id]: '1.0.0', [book_talk_id]: '1.0.0' };
