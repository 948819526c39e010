import { keep_proportions } from '@/web/pictures';
import type { LegacyElementModification } from './element_modifications';

/** A shape of an older page is no more than its node. */
export const shape: LegacyElementModification = {
  initialize() {},
  additional_data: { notify_width: keep_proportions },
};
