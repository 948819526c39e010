import type { Definition } from '../../app/ship.ts';
import type { Routes } from '../answer.ts';
import type { AppRuntime } from '../runtime/host.ts';
import { type Appointment, appointments } from './appointments.ts';
import { called_workflow_routes } from './called_workflows.ts';
import { data_triggers } from './data_triggers.ts';
import { outside_call_routes } from './outside_calls.ts';
import { planned_runs } from './planned_runs.ts';
import { type World as Hosts, workflow_routes } from './workflow_start.ts';

interface World extends Omit<Hosts, 'appointments' | 'runtime'> {
  /** As its authors have left the version of the app that has these data. */
  newest: (database: string) => Definition;
  /** The version by which a phone runs that names its number. */
  of_phone: (database: string, last_change?: string) => Definition;
  /** The version by which the server does what was planned. */
  of_plan: (database: string, planned?: Appointment) => Definition;
  open: (app: Definition) => Promise<AppRuntime>;
  /** Has to be done before anybody asks for these data. */
  ready: (database: string) => Promise<void>;
  web_home: (app: Definition) => string | undefined;
}

/** What the app does here, for whoever has started it: phones, other services, a change of the data, or the clock. */
export function workflows_room(world: World) {
  const { store, newest, of_phone, of_plan, open, ready, web_home } = world;
  const own_appointments = appointments(store);
  store.follow_writes(data_triggers({ appointments: own_appointments, served: newest }));

  const hosts = { ...world, appointments: own_appointments };
  const for_phones: Hosts = {
    ...hosts,
    runtime: async (last_change, database = 'live') => open(of_phone(database, last_change)),
  };
  const by_itself = {
    ...hosts,
    served: newest,
    web_home: (database: string) => web_home(newest(database)),
    async runtime(database: string, planned?: Appointment) {
      await ready(database);
      return open(of_plan(database, planned));
    },
  };
  const planned = planned_runs(by_itself);
  const routes: Routes = {
    ...workflow_routes(for_phones),
    ...outside_call_routes(for_phones),
    ...called_workflow_routes({ ...by_itself, planned }),
  };
  return { planned, routes };
}
