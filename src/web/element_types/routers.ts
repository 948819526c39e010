import type { LegacyElementModification } from '@/core/core_elements/legacy/responsive_v0/element_modifications';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { do_hide_by_default, do_show_by_default } from '../instance/showing';
import type { WebElementInstance } from '../instance/WebElementInstance';

interface Route {
  /** Where the call has the instance. */
  instance_at?: number;
  /** Newer pages also ask types that are sized as on older ones. */
  for_all_types?: boolean;
  otherwise?: AuthorValue;
}

const routes = {
  position_canvas: { instance_at: 1, for_all_types: true },
  do_show: { for_all_types: true, otherwise: do_show_by_default },
  do_hide: { for_all_types: true, otherwise: do_hide_by_default },
  get_container_width: {},
  attempt_size_only_draw: {},
  register: {},
} satisfies Partial<Record<keyof ElementDefinition, Route>>;

/** Types have hooks for pages of the older layout, which know nothing of those for newer pages. */
export function route_hooks(
  definition: ElementDefinition,
  older_forms: LegacyElementModification = {},
): void {
  for (const [name, route] of Object.entries(routes) as [keyof typeof routes, Route][]) {
    const own: AuthorValue = definition[name];
    const older: AuthorValue = older_forms[name] ?? own;
    if (!older) continue;
    const { instance_at = 0, for_all_types, otherwise } = route;
    definition[name] = (...call: AuthorValue[]) => {
      const instance: WebElementInstance = call[instance_at];
      // The editor also asks for the width of an element that isn't shown.
      const element: GenericElement = instance.element ?? instance;
      const is_newer =
        element.is_responsive_v1() && (for_all_types || definition.uses_css_responsive);
      if (!is_newer) return older.apply(definition, call);
      if (name === 'position_canvas' && instance.responsive_mode()) return undefined;
      return (own ?? otherwise)?.apply(definition, call);
    };
  }
}

/** The same for the hook that fills the node. */
export function initialize_by_layout(
  instance: WebElementInstance,
  definition: ElementDefinition,
  own: ElementDefinition['initialize'],
  older: ElementDefinition['initialize'] = own,
): void {
  const is_newer = instance.element.is_responsive_v1();
  const is_sized_by_css = is_newer && definition.uses_css_responsive;
  (is_sized_by_css ? own : older)?.call(definition, instance);
  if (is_newer && !is_sized_by_css) size_as_on_older_pages(instance);
}

/** The page gives it its width, and it has the height that is stored. */
function size_as_on_older_pages(instance: WebElementInstance): void {
  const canvas = instance.drawn_node;
  const node = canvas?.[0];
  if (!canvas || !node) return;
  if (!instance.thumbnail_mode()) {
    const sizes = new ResizeObserver(([size]) => {
      if (size) instance.notify_width(size.contentRect.width);
    });
    sizes.observe(node);
    instance.on_destroy(() => sizes.disconnect());
    instance.notify_width(canvas.width() ?? 0);
  }
  instance.autorun(() => canvas.css('height', instance.element.get_height()));
}
