import type { FieldRecord } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { _check_for_errors_datasource_set_to_self } from './data_source_check';

const fixed = { no_states: true };

/** Where a group stays on the screen while what lies around it scrolls. */
export const floating_field_names: Record<string, FieldRecord> = {
  floating_reference: { default: 'top', ...fixed },
  // Of the older web layout.
  floating_reference_horizontal: { default: 'none', ...fixed },
  floating_reference_horizontal_resp: { default: 'left', ...fixed },
  safe_area_behavior: { default: 'none' },
  avoid_keyboard: { default: true, ...fixed },
  float_zindex: { default: 'front', ...fixed },
  parallax: { default: 1, ...fixed },
};

function kind_of(root: Root | null): string {
  if (root?.is_mobile() && root.is_page()) return 'mobile view';
  return root?.is_page() ? 'page' : 'reusable element';
}

/** For the editor: it floats above a whole page, so it stands in nothing else. */
export function check_error_floating_group(
  element: GenericElement,
  report: (message: string) => void,
): void {
  const parent = element.parent();
  if (parent && !['Page', 'CustomDefinition'].includes(parent.type())) {
    report(
      `${element.display()}: Floating Group must be right under the ${kind_of(element.root())}. Instead it is under ${parent.display()}`,
    );
  }
  _check_for_errors_datasource_set_to_self(element, 'get_group_data', report);
}
