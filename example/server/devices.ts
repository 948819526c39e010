import type { Routes } from './server.ts';

export type Devices = Map<string, string>;

/** The devices that receive push messages: kind of token by token. "GET /devices" shows them. */
export function device_routes(devices: Devices): Routes {
  return {
    'POST /api/1.1/mobile/update-user-device': async (request) => {
      const { token, oldToken, type } = (await request.json()) as Record<string, string>;
      if (!token || !type) {
        return Response.json({ message: 'A device has a token and a type' }, { status: 400 });
      }
      if (oldToken) devices.delete(oldToken);
      devices.set(token, type);
      return Response.json({});
    },
    'GET /devices': () => Response.json(Object.fromEntries(devices)),
  };
}
