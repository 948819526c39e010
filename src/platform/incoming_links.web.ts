import { stand_ins } from './stand_ins';

/** At "/reset_pw" the page opens as a phone does by the link "app://reset_pw". */
function opening_link(): string {
  const { href, pathname, search } = window.location;
  return pathname === '/reset_pw' ? `app://reset_pw${search}` : href;
}

export const { getInitialURL, onURL } = stand_ins<typeof import('./incoming_links')>({
  getInitialURL: async () => opening_link(),
  onURL: () => () => {},
});
