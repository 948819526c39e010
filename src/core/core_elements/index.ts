import './legacy/responsive_v0/register_all';
import '@/core/property_applications';
import { add_event } from '@/core/core_events/event_element_mapping';
import { register_style_property } from '@/core/style_properties';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { on_demand } from '@/u/shared/on_demand';
import { Button } from './button';
import { registered_elements } from './core_elements_utilities/element_registry';
import { make_element } from './core_elements_utilities/element_transformer';
import { Group } from './group';
import { Icon } from './icon';
import { events_by_type, style_fields } from './known_from_start';
import { Page } from './page';
import { Text } from './text';

/** The built-in element types, in the order in which they are listed. */
const types: Record<string, () => ElementDefinition> = {
  Button: () => Button,
  Group: () => Group,
  Icon: () => Icon,
  Page: () => Page,
  Text: () => Text,
};

/** Whoever first asks for a type has it built, and it takes the place of its builder. */
const builders = Object.entries(types).map(([type, get]) => [
  type,
  () => {
    make_element(type, get());
    return registered_elements[type];
  },
]);
on_demand(Object.fromEntries(builders), registered_elements);

for (const [type, events] of Object.entries(events_by_type)) {
  for (const event of events) add_event(event, type);
}
for (const name of style_fields) register_style_property(name);
