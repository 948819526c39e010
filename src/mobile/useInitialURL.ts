import { useEffect, useState } from 'react';
import { is_spent } from '@/core/core_actions/utilities/password_link';
import { or_throw } from '@/lib';
import { warn } from '@/logger';
import { getInitialURL, onURL } from '@/platform/incoming_links';
import { parse_url } from '@/shared/url_parts';
import { OwnerError } from '@/u/shared/errors';
import { LUID } from '@/u/shared/ids';

export interface FirstView {
  viewId: string;
  /** A new key means a new navigation tree. */
  key: string;
  /** What the view is opened with. */
  data?: Record<string, unknown>;
}

export const first_view = (viewId: string, data?: FirstView['data']): FirstView => ({
  viewId,
  key: LUID(),
  data,
});

/** The view on which the app opens: its initial one, unless a link asks for another. */
export function useInitialURL(previewView?: string) {
  const [firstView, setFirstView] = useState(() => {
    const viewId = previewView ?? or_throw().app().get_public_setting('initial_mobile_view');
    if (!exists(viewId)) throw new OwnerError('Need a mobile view', { view_id: viewId });
    return first_view(viewId);
  });
  const [processing, setProcessing] = useState(true);

  useEffect(() => {
    const open = (link?: string | null) => {
      const view = link && view_of(link);
      if (view) setFirstView(view);
    };
    getInitialURL()
      .then(open)
      .catch((err) => warn('Error reading the link that opened the app', { err }))
      .finally(() => setProcessing(false));
    return onURL(open);
  }, []);

  return { firstView, setFirstView, processing };
}

/** A setting may still name a view that was deleted. */
const exists = (viewId?: string) => !!or_throw().app().page(viewId)?.exists();

/** The view that a link asks for. Only links for a new password do. */
function view_of(link: string): FirstView | undefined {
  const { hostname, query } = parse_url(link);
  if (hostname !== 'reset_pw' || !query || is_spent(query.reset)) return undefined;
  or_throw().native_bridge.mobilePasswordResetToken = query.reset;
  const { reset_password } = or_throw().app().get_public_setting('built_in_mobile_views') ?? {};
  return exists(reset_password) ? first_view(reset_password, query) : undefined;
}
