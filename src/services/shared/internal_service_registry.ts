/*
 * Keeps one map of services by name, filled through add_to_registry; an unknown name reads as
 * undefined.
 */
import { add_to_registry, type Service, type ServiceClass } from './add_to_registry';

export const services = new Map<string, Service>();

export const add_service = (name: string, service_class: ServiceClass) =>
  add_to_registry(name, service_class, services);

export const get_service = (name: string) => services.get(name);
