import type { ElementInstance } from '@/core/element_instance';
import type { PluginCode as CodeRecord } from '@/lang/contracts/plugin_definition';
import type { Action } from '@/lang/workflow/Action';
import { log, owner_error } from '@/logger';
import { NotReadyError, OwnerError, UnexpectedError } from '@/u/shared/errors';
import { is_edit_mode, on_server } from '@/u/shared/run_environment';
import { type CompiledCode, create_code, extract_code } from './code';

interface Plugin {
  readonly name: string;
  readonly human: string;
  is_testing(): boolean;
}

/** For whom code runs: it is named where the code's failures are told. */
export type Target = { element?: ElementInstance; action?: Action };

/** Characters that the owner is shown of code that can't be compiled. */
const QUOTED = 8191;
const STACK_LINES = 3;

/** Compiles and runs the code of one plugin. Whatever fails in it is told to the app's owner. */
export class PluginCode {
  private readonly plugin: Plugin;
  /** One for all elements that run it. What can't be compiled is not tried again. */
  private readonly compiled = new Map<CodeRecord | string, CompiledCode | undefined>();

  constructor(plugin: Plugin) {
    this.plugin = plugin;
  }

  /** `piece` names the code in reports. */
  create_run_mode_code(
    record: CodeRecord | undefined,
    piece: string,
    is_component = false,
  ): CompiledCode | undefined {
    if (is_edit_mode()) throw new UnexpectedError('running plugin code in edit mode!!!!');
    if (on_server()) {
      throw new UnexpectedError(
        'running plugin code on the server!!!! TO REMOVE WHEN WE HAVE SERVER ACTIONS',
      );
    }
    const key = record ?? piece;
    if (!this.compiled.has(key)) {
      this.compiled.set(key, this.compile(record, piece, is_component));
    }
    return this.compiled.get(key);
  }

  private compile({ fn, add_debugger }: CodeRecord = {}, piece: string, is_component: boolean) {
    const { name, human } = this.plugin;
    const label = `${name}/${human} ${piece}`;
    const with_debugger = (body: string) =>
      `  debugger; // Debugger entry point for Kestro Plugin\n${body}`;
    const tell = (original_error: unknown) => {
      const display = `WARNING: Error parsing plugin code for ${piece}. Please check \n${fn ?? 'missing function'}`;
      owner_error('error parsing plugin code', {
        display: display.slice(0, QUOTED),
        original_error,
      });
    };
    const transform = this.plugin.is_testing() && add_debugger ? with_debugger : undefined;
    const compiled = create_code(fn, label, tell, transform, is_component);
    // It runs, and does nothing.
    if (compiled && fn?.trim() && extract_code(fn, label).vars === undefined) {
      owner_error('plugin code has no function', {
        display: `The plugin ${human} does nothing in ${piece}: its code doesn't begin with "function("`,
      });
    }
    return compiled;
  }

  /** A value that is still loading passes through: whoever runs the code runs it again. */
  run_with_error<T>(target: Target, fn: () => T, on_error?: (error: OwnerError) => void) {
    try {
      return fn();
    } catch (thrown) {
      if (thrown instanceof NotReadyError) throw thrown;
      const error = this.failure(target, thrown);
      log(error);
      on_error?.(error);
      return undefined;
    }
  }

  /** For functions of the plugin that are called later, when nobody would run them again. */
  run_callback(target: Target, fn: () => unknown): void {
    try {
      fn();
    } catch (thrown) {
      log(this.failure(target, thrown));
    }
  }

  /** What the app's owner is told of a failure in the plugin's code. */
  failure({ element, action }: Target, thrown: unknown): OwnerError {
    const { stack, message } = (thrown ?? {}) as Partial<Error>;
    const element_type = element?.element.E.display;
    const place = [
      `The plugin ${this.plugin.human}`,
      ...(element_type ? [`element ${element_type}`] : []),
      ...(action?.display() ? [`action ${action.display()}`] : []),
    ];
    const told = stack?.split('\n').slice(0, STACK_LINES).join('\n') ?? message ?? '';
    const advice = this.plugin.is_testing()
      ? "(please check your plugin's code)"
      : '(please report this to the plugin author)';
    return new OwnerError('plugin evaluation error', {
      display: `${place.join(' / ')} threw the following error: ${told} ${advice}`,
      is_for_owner: true,
      original_error: thrown,
      element_instance: element,
      action,
    });
  }
}
