/*
 * Draws gradients as components that fill their parent. `useSize` measures the filled view, the
 * functions of `gradient_shapes` turn its size into fractions or points, and these go to a native
 * linear gradient or to an SVG rectangle with a radial one. A changed size draws the component
 * again, so the shape follows its box.
 */
import { LinearGradient } from 'expo-linear-gradient';
import { useLayoutEffect, useRef, useState } from 'react';
import { type HostInstance, type LayoutChangeEvent, StyleSheet, View } from 'react-native';
import Svg, { Defs, RadialGradient, Rect, Stop } from 'react-native-svg';
import { linear_gradient, type RadialShape, radial_gradient } from './gradient_shapes';

/** A gradient of one colour has it twice. */
export type Colors = readonly [string, string, ...string[]];

/** Both fill what they stand in. The angle is in radians, clockwise from upwards. */
export interface LinearProps {
  colors: Colors;
  angle: number;
}
export interface RadialProps extends RadialShape {
  colors: Colors;
}

/** The size of a view, known before the view is seen. */
function useSize() {
  const [size, set] = useState({ width: 1, height: 1 });
  const view = useRef<HostInstance>(null);
  // The effect and `onLayout` can tell the same size one after the other. Giving back the last
  // object then spares a new drawing.
  const change = (width: number, height: number) =>
    set((last) => (last.width === width && last.height === height ? last : { width, height }));
  // Measures once, after the first layout; later changes come by `onLayout`.
  useLayoutEffect(() => {
    if (view.current) change(view.current.offsetWidth, view.current.offsetHeight);
  }, []);
  const onLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    change(layout.width, layout.height);
  return { size, measured: { ref: view, onLayout, style: filling } };
}

export function LGradient({ colors, angle }: LinearProps) {
  const { size, measured } = useSize();
  const { start, end } = linear_gradient(angle, size.width, size.height);
  return (
    <View {...measured}>
      <LinearGradient colors={colors} start={[...start]} end={[...end]} style={filling} />
    </View>
  );
}

/**
 * Centre and radius are in points, hence `userSpaceOnUse`, and the transform stretches a circle
 * into an ellipse. The stops are spread evenly: three colours stand at 0, 0.5 and 1. `Colors` asks
 * for at least two, as one would divide by 0.
 */
export function RGradient({ colors, ...shape }: RadialProps) {
  const { size, measured } = useSize();
  const { x, y, radius, transform } = radial_gradient(shape, size.width, size.height);
  return (
    <View {...measured}>
      <Svg style={filling}>
        <Defs>
          <RadialGradient
            id="rgradient"
            r={radius}
            cx={x}
            cy={y}
            gradientUnits="userSpaceOnUse"
            gradientTransform={transform}
          >
            {colors.map((color, at) => (
              <Stop key={at} offset={at / (colors.length - 1)} {...stop_color(color)} />
            ))}
          </RadialGradient>
        </Defs>
        <Rect x={0} y={0} width={size.width} height={size.height} fill="url(#rgradient)" />
      </Svg>
    </View>
  );
}

/** A stop takes its opacity apart from its colour. */
function stop_color(color: string) {
  // The first group reaches to the last comma: "rgba(0, 0, 0, 0.5)" gives "rgb(0, 0, 0)" and 0.5.
  // A colour written in another way doesn't match and is passed on whole.
  const [, channels, opacity] = /^rgba\((.+),([^,]+)\)$/.exec(color) ?? [];
  return opacity === undefined
    ? { stopColor: color }
    : { stopColor: `rgb(${channels})`, stopOpacity: Number(opacity) };
}

const { filling } = StyleSheet.create({ filling: { width: '100%', height: '100%' } });
