import { log } from '@/logger';
import { NotReadyError } from '@/u/shared/errors';
import { run_outside } from './reactive_state';

/** Runs the function outside every computation: what it reads links to nothing. */
export function autorun_top<T>(fn: () => T): T {
  try {
    return run_outside(fn);
  } catch (failure) {
    if (failure instanceof NotReadyError) log(failure);
    throw failure;
  }
}

/** Gives the one instance of the class, made when it is first asked for. */
export function singleton<T>(Class: new () => T): () => T {
  let instance: T | undefined;
  return () => {
    instance ??= autorun_top(() => new Class());
    return instance;
  };
}
