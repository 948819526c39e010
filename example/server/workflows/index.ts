import { from_json_client } from '@/u/shared/errors';
import { appData } from '../../app/index.ts';
import { open_app } from './app.ts';
import type { Host, OpenWorkflows, ShipApp, Wire } from './host.ts';
import { run_call } from './run.ts';

export const open: OpenWorkflows = (definition) => {
  open_app(JSON.parse(definition));
  return (call, wire) => JSON.stringify(run_call(JSON.parse(call), host_over(wire)));
};

export const app_data: ShipApp = (definition, base_url) =>
  JSON.stringify(appData(base_url, JSON.parse(definition)));

export function host_over(wire: Wire): Host {
  const ask =
    (name: string) =>
    (...args: unknown[]) => {
      const { value, error } = JSON.parse(wire.ask(name, JSON.stringify(args)));
      if (error) throw from_json_client(error);
      return value;
    };
  const together = <T>(fn: () => T): T => wire.together(fn);
  return new Proxy({} as Host, {
    get: (_, name) => (name === 'together' ? together : ask(String(name))),
  });
}
