import type { Service } from '@/lang/contracts/service';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { toTitleCase } from '@/u/shared/k_string';

export type { Service };
/** An outside service that the platform builds in: an `ExternalService`, or a part of one. */
export type ServiceClass = new () => object;

/** Builds the service, unless the table has one of the name, and gives the one that it has. */
export const add_to_registry = (
  name: string,
  service_class: ServiceClass,
  table: Map<string, Service>,
): Service => get_or_make(table, name, () => build(name, service_class));

function build(name: string, service_class: ServiceClass): Service {
  const service = new service_class() as Service;
  service.name = name;
  service.human ??= toTitleCase(name);
  if (!service.authenticator) {
    throw new UnexpectedError(`Error building service ${name}: missing authenticator`);
  }
  if (typeof service.authenticator !== 'function') service.authenticator._service = service;
  return service;
}
