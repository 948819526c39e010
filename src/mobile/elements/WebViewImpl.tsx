import { useCallback, useState } from 'react';
import { updateSessionUID } from '@/client/session_uid';
import { is_page_of_app } from '@/core/core_elements/shared/app_pages';
import type { ElementInstance } from '@/core/element_instance';
import { recheck_uid } from '@/db/current_uid';
import { WebPage, type WebPageProps } from '@/platform/web_page';

interface Props {
  instance: ElementInstance;
  href: string;
  zoomDisabled: boolean;
}

/** Keeps two fingers from changing the size of the page. */
const keep_zoom = `
  document.addEventListener('gesturestart', (event) => event.preventDefault());
  document.addEventListener('touchmove', (event) => {
    if (event.scale !== undefined && event.scale !== 1) event.preventDefault();
  }, { passive: false });
  true;
`;

/**
 * A web view hands its credentials to every host that asks for a login. So it holds the app's only
 * while it shows the app's own pages: a page elsewhere is opened by another web view, which has none.
 */
export function WebViewImpl({ href, zoomDisabled }: Props) {
  const credential = globalThis.kestro_webview_credentials as WebPageProps['credential'];
  const [moved, set_moved] = useState({ from: href, to: href });
  const address = moved.from === href ? moved.to : href;
  const is_own = is_page_of_app(address);

  const may_open = (next: string): boolean => {
    if (!credential || !/^https?:/i.test(next) || is_page_of_app(next) === is_own) return true;
    set_moved({ from: href, to: next });
    return false;
  };
  return (
    <WebPage
      key={is_own ? 'own' : 'foreign'}
      address={address}
      credential={is_own ? credential : undefined}
      script={zoomDisabled ? keep_zoom : ''}
      may_open={may_open}
      on_message={useCallback(take_session, [])}
    />
  );
}

/** Whoever signs in within a page of the app is signed in here, too. */
function take_session(text: unknown, from: string): void {
  if (typeof text !== 'string' || !text || !is_page_of_app(from)) return;
  updateSessionUID(text);
  recheck_uid();
}
