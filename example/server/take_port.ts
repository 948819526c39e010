import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Gives the number of the port: any that is free where 0 is asked for. */
export async function take_port(server: Server, port: number, host: string): Promise<number> {
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, host, resolve);
  });
  return (server.address() as AddressInfo).port;
}
