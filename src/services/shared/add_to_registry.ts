import type { AuthorValue } from '@/lang/types';
import { UnexpectedError } from '@/u/shared/errors';
import { toTitleCase } from '@/u/shared/k_string';

/** An outside service that the platform builds in. */
export interface Service {
  name: string;
  /** The name that people read. */
  human: string;
  authenticator: AuthorValue;
  keys?: Record<string, { default?: AuthorValue }>;
  [member: string]: AuthorValue;
}
export type ServiceClass = new () => Partial<Service>;

/** Builds the service unless the table has one of the name. */
export function add_to_registry(
  name: string,
  service_class: ServiceClass,
  table: Map<string, Service>,
): void {
  if (table.has(name)) return;
  const service = new service_class() as Service;
  service.name = name;
  service.human ??= toTitleCase(name);
  if (!service.authenticator) {
    throw new UnexpectedError(`Error building service ${name}: missing authenticator`);
  }
  if (typeof service.authenticator !== 'function') service.authenticator._service = service;
  table.set(name, service);
}
