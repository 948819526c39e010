import { ScrollView } from 'react-native';
import { opacity_style, padding_style, shadow_style } from '@/native/style_hooks';
import { container_style } from '../containerHandling';
import type { NativeComponent } from '../nativeComponentRegistry';
import { background_style } from '../styles/backgrounds';
import { ElementView, element_look } from '../styles/element_look';

const look = element_look(
  container_style,
  padding_style,
  background_style,
  opacity_style,
  shadow_style,
);

export const PageElement: NativeComponent = ({ instance, children }) => (
  <ScrollView contentContainerStyle={{ flexGrow: 1 }}>
    <ElementView instance={instance} look={look} style={{ flexGrow: 1 }}>
      {children}
    </ElementView>
  </ScrollView>
);
