import { View } from 'react-native';
import type { ElementInstance } from '@/core/element_instance';

interface Props {
  instance: ElementInstance;
  /** Of what the element shows. It counts where the element has no ratio of its own. */
  dynamicAspectRatio?: number;
}

/** Gives the box around it the height that its width and the ratio call for. */
export function AspectRatioHelper({ instance, dynamicAspectRatio }: Props) {
  const { element } = instance;
  const ratio = element.has_fixed_aspect_ratio()
    ? element.get_static_property('aspect_ratio_width') /
      element.get_static_property('aspect_ratio_height')
    : dynamicAspectRatio;
  if (!ratio || !Number.isFinite(ratio)) return null;
  return <View style={{ flex: 1, aspectRatio: ratio, pointerEvents: 'none' }} />;
}
