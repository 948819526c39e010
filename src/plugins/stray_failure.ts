import { PLUGIN_CODE_SRC_PREFIX } from '@/constants/plugin';
import { NotReadyError, OwnerError } from '@/u/shared/errors';

/**
 * The error for the app's owner, when what was thrown came through the code of a plugin: a function
 * that it had left with a timer or a button fails outside of all that runs code.
 */
export function failure_of_plugin(thrown: unknown): OwnerError | undefined {
  const stack = (thrown as Error | null | undefined)?.stack ?? '';
  const source = new RegExp(`${PLUGIN_CODE_SRC_PREFIX}[\\w/-]+`).exec(stack)?.[0];
  if (!source || thrown instanceof OwnerError || thrown instanceof NotReadyError) return undefined;
  const [piece, told] = [
    source.slice(PLUGIN_CODE_SRC_PREFIX.length),
    stack.split('\n').slice(0, 3).join('\n'),
  ];
  return new OwnerError('plugin evaluation error', {
    display: `The plugin code ${piece} threw the following error: ${told} (please report this to the plugin author)`,
    original_error: thrown,
  });
}
