import type { ActionDefinition } from '@/lang/contracts/action';
import { CameraBaseAction, getRunMethod } from '../utilities/camera_actions_utilities';

/** Lets the user choose of the phone's pictures and stores them with the app. */
export const LaunchImageLibrary: ActionDefinition = {
  ...CameraBaseAction,
  run: getRunMethod('LaunchImageLibrary'),
};
