import type { ActionDefinition } from '@/lang/contracts/action';
import { list_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import { human_friendly } from '@/logger';
import { alert } from '@/platform/alert';
import { UserError } from '@/u/shared/errors';
import { leaving_app } from './leaving_app';
import { phone } from './phone';

type CameraKind = 'LaunchCamera' | 'LaunchImageLibrary';

/** Where the pictures come from is all that differs. */
const sources = {
  LaunchCamera: 'launchCamera',
  LaunchImageLibrary: 'launchImageLibrary',
} as const satisfies Record<CameraKind, string>;

const leaving = (kind: CameraKind) =>
  leaving_app('camera_base', async (token, properties) => {
    const { type_num_photos, attach_to, save_to_lib } = properties;
    const { appname, app_version } = or_throw();
    const options = {
      appname: appname(),
      appVersion: app_version(),
      allowMultiple: type_num_photos !== 'single_photo',
      attachToId: properties.private ? attach_to._id() : undefined,
      saveToLib: save_to_lib,
      token,
    };
    try {
      return { file_urls: await phone()[sources[kind]](options) };
    } catch (error) {
      // The workflow ends here, and nobody else tells the user.
      alert(human_friendly(error));
      throw error;
    }
  });

/** What can't end well is refused before the user takes a picture. */
export function getRunMethod(kind: CameraKind): NonNullable<ActionDefinition['run']> {
  const { run } = leaving(kind);
  return (action, properties, context, callback) => {
    phone();
    // The server would store it for everybody to see.
    if (properties.private && !properties.attach_to) throw new UserError('PRIVATE_FILE');
    if (!or_throw().location.is_online()) throw new UserError('BAD_CONNECTION');
    run?.(action, properties, context, callback);
  };
}

/** What the two actions share that give a workflow pictures. */
export const CameraBaseAction: ActionDefinition = {
  field_names: {
    type_num_photos: { default: 'single_photo' },
    private: {},
    attach_to: {},
    save_to_lib: { default: false },
  },
  ...leaving('LaunchCamera'),
  data_to_refresh: null,
  condition: (root) => root.is_mobile(),
  return_ktype: (action) =>
    action.get_static_property('type_num_photos') === 'single_photo' ? 'image' : list_type('image'),
};
