import client_config from '@/client_config';
import { LIVE_VERSION } from '@/constants/locations';
import { editor_globals, editor_lib } from '@/editor/host';
import type { StoredJSON } from '@/lang/contracts/values';
import { info } from '@/logger';
import { alert } from '@/platform/alert';
import { isLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { WaitFor } from '@/u/shared/async/k_async';
import type { WriteReply } from '../editor_json_write';
import { get_count_or_throw, update_count } from '../editor_uid_counter';
import type { EditorNode } from './node';
import { wait_for_stable } from './stable';

/*
 * The definition of a hard-coded app is part of the platform. Its edits stay here until its author has
 * them saved, all at once.
 */

export interface LocalChange {
  body: StoredJSON;
  path_array: string[];
}

/** Tells the author of a hard-coded app how its edits are kept, and lets him save them. */
export function prepare_hardcoded(root: EditorNode, live_root: () => EditorNode): void {
  if (!client_config.allow_hardcode_writes) {
    console.log('This is a hard-coded app, so we are not saving changes we make to the server.');
    return;
  }
  console.log(
    'We are in edit mode for a hardcoded app.  Changes you make will be lost when you refresh the page if you do not hit save!',
  );
  if (!isLiveVersion(root.app_version())) {
    info(`Changing to version ${LIVE_VERSION}`);
    editor_globals().change_to_version(LIVE_VERSION);
  }
  WaitFor(editor_lib().design_tab_is_ready, () => {
    for (const dropdown of document.querySelectorAll('.version-dropdown')) dropdown.remove();
    for (const old of document.querySelectorAll<HTMLElement>('.save-local-button')) {
      // A copy has none of the old one's listeners.
      const button = old.cloneNode(true) as HTMLElement;
      old.replaceWith(button);
      button.style.display = '';
      button.addEventListener('click', () => {
        const root_json = live_root();
        save_app_to_server({
          appname: root_json.appname(),
          changes: root_json.get_local_changes(),
          last_change: root_json._child('last_change').cache,
          root_json,
        });
      });
    }
  });
}

interface ToSave {
  appname: string;
  changes: readonly LocalChange[];
  last_change: unknown;
  root_json: EditorNode;
}

/** What is edited before the reply comes is left for the next time. */
export function save_app_to_server({ appname, changes, last_change, root_json }: ToSave): void {
  wait_for_stable(() => {
    const sent = [...changes];
    const body = {
      changes: sent,
      last_change,
      appname,
      id_counter: get_count_or_throw(appname),
    };
    const { location } = editor_lib();
    location.post<WriteReply>('server://appeditor/save_local', body, (error, reply = {}) => {
      if (error) {
        alert(error.message);
        return;
      }
      root_json.reset_local_changes(sent.length);
      root_json._child('last_change')._set_on_parent(reply.last_change);
      root_json._child('last_change_date')._set_on_parent(reply.last_change_date);
      update_count(appname, Number(reply.id_counter));
      alert('Saved!  Try "git status" for details...');
    });
  });
}
