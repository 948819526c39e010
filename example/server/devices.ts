import { body_of, optional, record, short_text, text } from './body.ts';
import type { Routes } from './server.ts';

const device = record({ token: short_text, oldToken: optional(text), type: text });

export type Devices = Map<string, string>;

/** The devices that receive push messages: kind of token by token. "GET /devices" shows them to tests. */
export function device_routes(devices: Devices): Routes {
  return {
    'POST /api/1.1/mobile/update-user-device': async (request) => {
      const { token, oldToken, type } = await body_of(request, device);
      if (oldToken) devices.delete(oldToken);
      devices.set(token, type);
      return Response.json({});
    },
    'GET /devices': () => Response.json(Object.fromEntries(devices)),
  };
}
