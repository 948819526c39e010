/*
 * Adapts a reusable element to web pages by the responsive version of its definition. Newer ones
 * draw with the wrapped component and, when placed on an older page, also report their height to
 * it; older ones use the legacy drawing in the editor.
 */
import { CIRCULAR } from '@/core/core_elements/components/createElement';
import { wrapComponentBuilder } from '@/core/core_elements/components/wrapComponentBuilder';
import type { ElementDefinition, WebHalf } from '@/lang/contracts/element_definition';
import type { CustomDefinition } from '@/lang/elements/CustomDefinition';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** What web pages add to the type that a reusable element makes. */
export function reusable_half(definition: CustomDefinition, base: ElementDefinition): WebHalf {
  const is_newer = definition.get_responsive_version() > 0;
  const { solid_component } = base;
  return {
    solid_component:
      is_newer && solid_component ? wrapComponentBuilder(solid_component) : undefined,
    edit_fallback_component: solid_component,
    use_legacy_in_editor: () => !is_newer,
    initialize(instance) {
      base.initialize?.(instance);
      if (is_newer && !instance.element.is_responsive_v1()) fit_into_older_page(instance);
      // Comes last, as it replaces all that the node holds with the notice.
      if (instance.is_self_nested_custom()) instance.drawn_node?.text(CIRCULAR);
    },
  };
}

/** Its height is that of what it holds, and the page around it moves what stands below. */
function fit_into_older_page(instance: WebElementInstance): void {
  // An editor that isn't in responsive mode keeps the height that was set there.
  if (!instance.run_mode() && !instance.responsive_mode()) return;
  const height = { height: 'max-content' };
  instance.drawn_node?.css({ ...height, 'grid-template-rows': 'max-content' });
  if (!instance.element.added_to_container()) return;
  instance.autorun(() => {
    // Tells the page the measured height without writing it to the node. The CSS is then set to
    // max-content again, since a height in pixels would stop the node from following its content.
    instance.set_height(instance.current_height(), { no_css_update: true });
    instance.drawn_node?.css(height);
  });
}
