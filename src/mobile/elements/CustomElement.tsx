import type { NativeComponent } from '../nativeComponentRegistry';
import { FloatingGroupElement } from './FloatingGroup';
import { GroupElement } from './Group';
import { SheetPlace } from './SheetPlace';

function component_of(kind: unknown): NativeComponent {
  switch (kind) {
    case 'FloatingGroup':
      return FloatingGroupElement;
    case 'Sheet':
      return SheetPlace;
    default:
      return GroupElement;
  }
}

/** A reusable element is drawn as the kind of group that it says it is. */
export const CustomElement: NativeComponent = (props) => {
  const Component = component_of(props.instance.get_static_property('element_type'));
  return <Component {...props} />;
};
CustomElement.looks = GroupElement.looks;
