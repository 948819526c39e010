import { stand_ins } from './stand_ins';

export const { getInitialURL, onURL } = stand_ins<typeof import('./incoming_links')>({
  getInitialURL: async () => window.location.href,
  onURL: () => () => {},
});
