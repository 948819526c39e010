import { color_property_to_rgba } from '@/lang/color_tokens';
import type { AuthorValue } from '@/lang/contracts/values';

/** The colour that a view is given for the value of a property: tokens are resolved. */
export const handleColor = (value: AuthorValue): string | undefined =>
  value ? color_property_to_rgba(value) : undefined;
