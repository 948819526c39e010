/*
 * Decides whether an element's own value may win over its style's: freely from one element version
 * on, and before it only for listed properties whose field permits it.
 */
import { OLD_VERSION_OVERRIDE_PROPERTIES, VERSION_STYLE_OVERRIDES } from '@/constants/elements';
import { DETECT_FIELD_NAMES } from '@/constants/lang';
import type { FieldNames } from '@/lang/contracts/fields';
import { own } from '@/u/shared/k_object';

interface Versioned {
  element_version(): number;
  definition_or_self: { field_names(): FieldNames };
}

/** Whether the element's own value of a property may stand above its style's. */
export function allow_overrides_check(element: Versioned, name: string): boolean {
  if (element.element_version() >= VERSION_STYLE_OVERRIDES) return true;
  if (!OLD_VERSION_OVERRIDE_PROPERTIES.includes(name)) return false;
  const fields = element.definition_or_self.field_names();
  // The detection mark holds no field entries, so it counts as a refusal.
  return fields !== DETECT_FIELD_NAMES && !!own(fields, name)?.allow_overrides;
}
