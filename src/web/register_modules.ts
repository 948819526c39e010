import LegacyContainerComponent from '@/core/core_elements/components/LegacyContainerComponent';
import * as element_optional_utils from '@/core/core_elements/core_elements_utilities/element_optional_utils';
import * as element_utils from '@/core/core_elements/core_elements_utilities/element_utils';
import * as older_icons from '@/core/core_elements/legacy/responsive_v0/shared/icons';
import * as older_text from '@/core/core_elements/legacy/responsive_v0/shared/text';
import * as icons from '@/core/core_elements/shared/icons';
import * as image_utils from '@/core/core_elements/shared/image_utils';
import { applications } from '@/core/property_applications';
import { safe_register_on_demand } from '@/shared/safe_require';
import * as glyphs from '@/web/elements/glyphs';
import * as css_helpers from './css_helpers';
import { do_add_an_invisible_div_on_the_top } from './element_types/invisible_layer';
import * as pictures from './pictures';

/** What plugin code finds by path in web pages alone, or finds more in than on a phone. */
export const register_modules = (): void =>
  safe_register_on_demand(() => ({
    './core/property_applications': () => ({ ...applications, ...css_helpers }),
    './core/core_elements/components/LegacyContainerComponent': () => LegacyContainerComponent,
    './core/core_elements/core_elements_utilities/element_optional_utils': () =>
      element_optional_utils,
    './core/core_elements/legacy/responsive_v0/shared/icons': () => older_icons,
    './core/core_elements/legacy/responsive_v0/shared/text': () => older_text,
    './core/core_elements/shared/icons': () => ({ ...icons, ...glyphs }),
    './core/core_elements/shared/image_utils': () => ({ ...image_utils, ...pictures }),
    './core/core_elements/core_elements_utilities/element_utils': () => ({
      ...element_utils,
      do_add_an_invisible_div_on_the_top,
    }),
  }));
