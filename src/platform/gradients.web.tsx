import { View, type ViewStyle } from 'react-native';
import type { LinearProps, RadialProps } from './gradients';

// A browser has gradients of its own, which need not be measured.

const draw = (backgroundImage: string) => (
  <View style={{ width: '100%', height: '100%', backgroundImage } as ViewStyle} />
);

export const LGradient = ({ colors, angle }: LinearProps) =>
  draw(`linear-gradient(${angle}rad, ${colors.join(', ')})`);

export const RGradient = ({ colors, shape, size, cx, cy }: RadialProps) =>
  draw(`radial-gradient(${shape} ${size} at ${cx}% ${cy}%, ${colors.join(', ')})`);
