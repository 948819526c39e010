const player = 'https://player.vimeo.com';

type Listener = (event: MessageEvent) => void;

/** Browsers of old offer their own form of the event interface. */
interface LegacyEvents {
  attachEvent?(name: string, listener: Listener): void;
  detachEvent?(name: string, listener: Listener): void;
}

let current: Listener | undefined;

/** Calls back each time the video ends. A page follows one video: the one of the latest call. */
export function add_finish_cb_to_vimeo(
  container: Element,
  video_id: string,
  callback: () => void,
): void {
  const legacy = window as LegacyEvents;
  if (current) {
    window.removeEventListener?.('message', current);
    legacy.detachEvent?.('onmessage', current);
  }
  current = ({ data, origin }) => {
    if (origin !== player) return;
    const event = event_name(data);
    if (event === 'ended') callback();
    if (event === 'ready') {
      const ask = JSON.stringify({ method: 'addEventListener', value: 'ended' });
      const frame = container.querySelector('iframe');
      frame?.contentWindow?.postMessage(ask, `${player}/video/${video_id}`);
    }
  };
  if (window.addEventListener) window.addEventListener('message', current, false);
  else legacy.attachEvent?.('onmessage', current);
}

function event_name(data: unknown): unknown {
  try {
    return JSON.parse(String(data))?.event;
  } catch {
    // Other scripts post messages of their own to the page.
    return undefined;
  }
}
