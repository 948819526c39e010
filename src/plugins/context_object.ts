import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { owner_error } from '@/logger';
import type { ThirdPartyPluginWrapper } from '@/services/shared/ThirdPartyPluginWrapper';
import { AsyncAnswers } from './async_answers';
import type { Target } from './PluginCode';
import { get_public_value } from './public_values';
import { add_upload } from './upload_queue';

/** For whom the code runs: an element, a step of a workflow, or a step that does something to an element. */
export interface ContextOptions {
  instance?: ElementInstance;
  action?: Action;
  run_context?: WorkflowRunContext;
  /** The code is given the packages of the phone. */
  is_mobile?: boolean;
}

/** What code finds beside its properties. Data is read when the code asks for it. */
export function make_context_object(
  plugin: ThirdPartyPluginWrapper,
  { instance, action, run_context, is_mobile }: ContextOptions,
): AuthorValue {
  const target: Target = action ? { action } : { element: instance };
  const { code, name, raw } = plugin;
  const context: AuthorValue = {
    get currentUser() {
      return get_public_value(or_throw().current_user(), 'user');
    },
    get keys() {
      return plugin.get_keys_for_context();
    },
    reportDebugger(message: AuthorValue) {
      owner_error('plugin reported a message', {
        display: String(message),
        element_instance: instance,
        action,
      });
    },
    uploadContent(
      file_name: string,
      contents: string,
      callback?: AuthorValue,
      attach_to?: AuthorValue,
    ) {
      if (!contents) return;
      add_upload(name, {
        file_name,
        contents,
        attach_to,
        callback: (...outcome) => code.run_callback(target, () => callback?.(...outcome)),
      });
    },
  };
  if (is_mobile) context.libraries = plugin.mobileLibraries;
  if (instance?.element.E.is_mobile_plugin) return context;

  // A step of a workflow asks anew each time, but not when its code runs again for an answer.
  const answers = action ? new AsyncAnswers() : plugin.answers;
  const asker = instance?.toUniqueString() ?? run_context?.run_id;
  context.async = (ask: AuthorValue) => answers.get(ask, asker);
  context.onCookieOptIn = (fn: AuthorValue) => {
    if (typeof fn !== 'function') {
      owner_error('Calling onCookieOptIn without a function');
      return undefined;
    }
    return or_throw().user.on_cookie_opt_in(() => code.run_callback({}, fn));
  };
  if (raw.dependencies?.use_document_wrapper) context.documentWrapper = $;
  return context;
}
