/*
 * Shows a page in an iframe and passes on the messages that this frame posts, with the sender's
 * origin instead of its full address.
 */
import { useEffect, useRef } from 'react';
import type { WebPageProps } from './web_page';

/** A browser asks for logins itself, and lets nobody into the page. */
export function WebPage({ address, on_message }: WebPageProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => {
    const hear = ({ source, data, origin }: MessageEvent) => {
      // A null `source` would equal the null `contentWindow` of a detached frame.
      if (source && source === frame.current?.contentWindow) on_message?.(data, `${origin}/`);
    };
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, [on_message]);
  return <iframe ref={frame} src={address} title={address} style={whole} />;
}

const whole = { position: 'absolute', width: '100%', height: '100%', border: 0 } as const;
