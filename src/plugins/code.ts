import { PLUGIN_CODE_SRC_PREFIX, PLUGIN_FUNCTION_REGEX } from '@/constants/plugin';
import type { AuthorValue } from '@/lang/contracts/values';
import { new_function } from '@/platform/new_function';
import { UnexpectedError } from '@/u/shared/errors';

/** What compiled code is called with depends on the piece. */
export type CompiledCode = (...args: AuthorValue[]) => AuthorValue;

/** Milliseconds by the label of each piece of code: to compile it, and for all its runs. */
const execution_times = new Map<string, number>();
export const get_plugin_execution_time = (): ReadonlyMap<string, number> => execution_times;

function timed<T>(label: string, fn: () => T): T {
  const start = performance.now();
  try {
    return fn();
  } finally {
    const before = execution_times.get(label) ?? 0;
    execution_times.set(label, before + performance.now() - start);
  }
}

interface Extracted {
  /** The list of parameters; absent from a text in which no function begins. */
  vars?: string;
  code: string;
}

/** The body ends with the name under which call stacks and debuggers know it. */
export function extract_code(text: string, label: string): Extracted {
  const source = `${PLUGIN_CODE_SRC_PREFIX}${label.replace(/[^\w/]/g, '-')}.js`;
  const source_line = `\n//# sourceURL=${source}`;
  const trimmed = text.trim();
  const [header, vars] = PLUGIN_FUNCTION_REGEX.exec(trimmed) ?? [];
  if (header === undefined) return { code: source_line };
  const rest = trimmed.slice(trimmed.indexOf(header) + header.length);
  const body = rest.slice(rest.indexOf('{') + 1, rest.lastIndexOf('}'));
  return { vars, code: body + source_line };
}

/** The parameter by which a component's code finds React Native. */
const TOOLKIT = 'ReactNative';
/** Phones keep the texts of functions only where this directive asks for it. */
const KEEPS_TEXTS = "'show source';";

/**
 * Compiles the text of a function, which only the app's own definition may bring. Nothing for one that
 * can't be compiled: the callback is told why. The code of a component becomes a function that gives
 * the component.
 */
export function create_code(
  text: string | null | undefined,
  label: string,
  on_error: (failure: unknown) => void,
  transform: (body: string) => string = (body) => body,
  is_component = false,
): CompiledCode | undefined {
  try {
    const compiled = timed(label, () => {
      if (typeof text !== 'string') throw new UnexpectedError('missing function');
      const { vars = '', code } = extract_code(text, label);
      const body = transform(code);
      return is_component
        ? new_function(TOOLKIT, `${KEEPS_TEXTS}return function component(props) {${body}\n}`)
        : new_function(vars, KEEPS_TEXTS + body);
    });
    return (...args) => timed(label, () => compiled(...args));
  } catch (failure) {
    on_error(failure);
    return undefined;
  }
}
