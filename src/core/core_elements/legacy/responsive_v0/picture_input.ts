import { keep_proportions } from '@/web/pictures';
import type { LegacyElementModification } from './element_modifications';

/** On an older page the height of a picture may follow the width that the page gives it. */
export const picture_input: LegacyElementModification = {
  additional_data: { notify_width: keep_proportions },
};
