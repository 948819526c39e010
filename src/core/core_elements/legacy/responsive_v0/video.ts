/*
 * Hands a legacy video to the shared `run_video`, with true as second argument.
 */
import { run_video } from '@/web/elements/video';
import type { LegacyElementModification } from './element_modifications';

export const video: LegacyElementModification = {
  initialize: (instance) => run_video(instance, true),
};
