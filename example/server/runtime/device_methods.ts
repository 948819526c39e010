/*
 * Answers the steps that need the phone. The first method of a pair gives the phone a token or
 * just null; its `_resume` partner finds in `from_outside` what came back, checks it and makes the
 * step's result of it.
 */
import { HOUR_MS } from '@/constants/time';
import { or_throw } from '@/lib';
import type { ServerMethods } from './methods.ts';

/** The phone asks its user; the server hears the answer. */
const ask_phone = () => null;

export const device_methods: ServerMethods = {
  /** Gives the token with which the phone uploads pictures. */
  camera_base: ({ host }) =>
    host.make_token({ kind: 'upload', user_id: host.user_id() ?? undefined }, HOUR_MS),
  camera_base_resume({ action, from_outside: { file_urls } }) {
    // One address and a list of them are treated alike; what is not a text falls out.
    const pictures = [file_urls].flat().filter((url) => typeof url === 'string');
    const is_single = action.return_ktype().id() === 'image';
    return is_single
      ? (pictures[0] ?? null)
      : or_throw().db_instance().static_list('image', pictures);
  },

  request_push_notification_permissions: ask_phone,
  request_push_notification_permissions_resume({ host, from_outside: { token, device_type } }) {
    if (typeof token !== 'string' || !token) return false;
    host.register_device(token, String(device_type));
    return true;
  },
  request_location_permissions: ask_phone,
  request_location_permissions_resume: ({ from_outside: { granted } }) => granted === true,
  get_current_location: ask_phone,
  get_current_location_resume({ host, from_outside: { lat, lng } }) {
    // A missing number becomes NaN, which fails the comparison. The text '12' would pass here, and
    // is turned away by its type below.
    const is_on_earth = Math.abs(lat) <= 90 && Math.abs(lng) <= 180;
    if (typeof lat !== 'number' || typeof lng !== 'number' || !is_on_earth) return null;
    return { lat, lng, address: host.address_near(lat, lng) };
  },
};
