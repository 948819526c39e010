import { new_function } from '@/platform/new_function';

/** Runs a code text that the app or its host brought, in the global scope. */
export function run_code(text: string, name: string): void {
  // The name is what stack traces call the code.
  new_function('', `${text}\n//# sourceURL=${name}`)();
}
