import { encode_data } from '@/db/encode_data';

/**
 * For the moments in which most of the runtime is still on its way. What is slow when it is first done is
 * quick by the time that the start needs it.
 */
export function prepare(): void {
  // The keys of requests are worked out once.
  encode_data({}, '');
  try {
    // Browsers fetch from another process what they keep for a page.
    void [document.cookie, localStorage.length];
  } catch {
    // One that is told to keep nothing refuses the mere question.
  }
}
