/*
 * What several late parts use, and the styles of them all, come with the main script: no page waits for a file
 * that only another one names.
 */

import '@/core/core_elements/components/TableElementComponent.css';
import '@/core/core_elements/shared/injected_value';
import './elements/inputs/checkbox.css';
import './elements/inputs/dropdown.css';
import './elements/inputs/radio_buttons.css';
import 'nouislider/dist/nouislider.css';
import './elements/inputs/slider.css';
import './elements/inputs/uploads.css';
import './elements/video.css';
import 'pickadate/lib/themes/classic.css';
import 'pickadate/lib/themes/classic.date.css';
import 'pickadate/lib/themes/classic.time.css';
import './pickers.css';
import './suggestion_menu.css';
import './map_script';
