import type { GenericElement } from '@/lang/elements/GenericElement';
import type { NativeComponent } from '../nativeComponentRegistry';
import { FloatingGroupElement } from './FloatingGroup';
import { GroupElement } from './Group';
import { SheetPlace } from './SheetPlace';

/** A reusable element is drawn as the kind of group that it says it is. */
export function component_of_reusable(element: GenericElement): NativeComponent {
  switch (element.get_styleable_static_property('element_type')) {
    case 'FloatingGroup':
      return FloatingGroupElement;
    case 'Sheet':
      return SheetPlace;
    default:
      return GroupElement;
  }
}
