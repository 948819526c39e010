/*
 * Carries a copied item from one editor window to the others. A put posts the item to the hidden
 * frame, whose script writes it to the main site's storage; the storage event this raises reaches
 * the frames of other windows, and each passes the item to its parent, where the message handler
 * stores it. Both the sending and the receiving side note the item's time per key, and by that
 * time older arrivals are dropped.
 */
import { VANTOR_ORIGIN } from '@/constants/domain';
import { is_origin_on_kestro, ORIGIN_ON_KESTRO } from '@/shared/domain_utilities';
import { UUID } from '@/u/shared/ids';
import { write_entry } from './write';

/**
 * The editor's clipboard, shared between its windows through a hidden page of the platform's main
 * site. The newer item of two windows wins.
 */
let frame: HTMLIFrameElement | undefined;

/**
 * Kept in localStorage, so the time outlasts the visit and is shared by all windows of the same
 * origin.
 */
const time_key = (key: string) => `_this_session_clipboard_${key}`;

export function initialize_global_clipboard(): void {
  if (frame) return;
  // Listening starts before the frame is added, so that its opening `init_me` can't be missed.
  window.addEventListener('message', handle_clipboard_message);
  frame = document.createElement('iframe');
  frame.src = `${VANTOR_ORIGIN}/appeditor/clipboard`;
  frame.width = frame.height = '1';
  frame.style.visibility = 'hidden';
  document.body.append(frame);
}

/**
 * Only shares the item and notes its time; the caller writes the entry itself.
 */
export function global_clipboard_put(key: string, data: unknown): void {
  initialize_global_clipboard();
  const timestamp = Date.now();
  localStorage.setItem(time_key(key), String(timestamp));
  post({ action: 'global_clipboard_put', key, data, timestamp, id: UUID() });
}

/**
 * Every message to the window arrives here, also those of other scripts, so the data may be null
 * or of any shape.
 */
export function handle_clipboard_message({ origin, data: message }: MessageEvent): void {
  if (!is_origin_on_kestro(origin)) return;
  if (message?.action === 'init_me') {
    // The hidden page watches for storage changes only after this message, and sends items to the
    // origin it came from.
    post({ action: 'init_sync', url: location.href });
  } else if (message?.action === 'new_clipboard_item') {
    const { key, data, timestamp } = message;
    const present = localStorage.getItem(time_key(key));
    // With 1000 noted, an item of 900 or of 1000 is dropped and one of 1001 is taken: on a tie the
    // present item stays.
    if (present && Number(present) >= timestamp) return;
    localStorage.setItem(time_key(key), String(timestamp));
    // Written directly, because `local_storage_put` in edit mode would post the item to the frame
    // again and send it round once more.
    write_entry(key, data);
  }
}

/**
 * Does nothing until the frame exists. The browser delivers the message only while the frame shows
 * the main site.
 */
function post(message: object): void {
  frame?.contentWindow?.postMessage(message, VANTOR_ORIGIN);
}

/** Typed into the console of the main site, to let an editor on another host share the clipboard. */
export function approve_global_clipboard(origin: string): void {
  // The hidden page reads this same list on each message, which works only if both run on the same
  // origin. A page that has refused once stays refusing until it is loaded again, hence the
  // request to refresh.
  const approved = JSON.parse(localStorage.getItem('global_clipboard_approved') ?? '[]');
  localStorage.setItem('global_clipboard_approved', JSON.stringify([...approved, origin]));
  console.log(`Approved origin ${origin} on this computer.  Please refresh your editor window`);
}

/** What the hidden page runs. */
export const clipboard_script = `(function () {
  var prefix = 'global_clipboard_message_';
  var on_platform = new RegExp(${JSON.stringify(ORIGIN_ON_KESTRO.source)});
  var refused = false;
  window.addEventListener('message', function (event) {
    if (refused) return;
    var approved = JSON.parse(localStorage.getItem('global_clipboard_approved') || '[]');
    if (!on_platform.test(event.origin) && approved.indexOf(event.origin) < 0) {
      refused = true;
      console.log('The clipboard is not shared with ' + event.origin + '. To allow it, run ' +
        'approve_global_clipboard("' + event.origin + '") in the console of ${VANTOR_ORIGIN}');
      return;
    }
    var message = event.data;
    if (message.action === 'init_sync') {
      window.addEventListener('storage', function (change) {
        if (refused || !change.key || change.key.indexOf(prefix) !== 0 || !change.newValue) return;
        var item = JSON.parse(change.newValue);
        window.parent.postMessage(
          { action: 'new_clipboard_item', key: item.key, data: item.data, timestamp: item.timestamp },
          event.origin
        );
      });
    } else if (message.action === 'global_clipboard_put') {
      localStorage.setItem(prefix + message.id, JSON.stringify(message));
      setTimeout(function () { localStorage.removeItem(prefix + message.id); }, 10000);
    }
  });
  window.parent.postMessage({ action: 'init_me' }, '*');
})();`;
