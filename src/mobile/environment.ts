import { UnexpectedError } from '@/u/shared/errors';

export interface Environment {
  /** A development build; an app inside the companion preview app; a published app. */
  executionEnvironment: 'local' | 'ostrel' | 'prod';
}

let environment: Environment | undefined;

export function getEnvironment(): Environment {
  if (!environment) throw new UnexpectedError('Environment not set');
  return environment;
}

export function setEnvironment(record: Environment): void {
  if (environment) throw new UnexpectedError('Setting environment twice');
  environment = record;
}
