import type { ActionDefinition } from '@/lang/contracts/action';
import { CameraBaseAction, getRunMethod } from '../utilities/camera_actions_utilities';

/** Takes pictures and stores them with the app. */
export const LaunchCamera: ActionDefinition = {
  ...CameraBaseAction,
  run: getRunMethod('LaunchCamera'),
};
