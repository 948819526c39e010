/*
 * Draws a picture inside a styled view and gives that view the picture's ratio once it has loaded.
 * Errors pass through `report`, which cuts addresses down before they leave the app and, for an
 * SVG data address that couldn't be decoded, also sets off a second try with the escapes undone.
 * The load and error results are kept together with the instance or address they belong to, so
 * they lapse when another is shown.
 */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import type { ElementInstance } from '@/core/element_instance';
import { opacity_style, rotation_style, shadow_style } from '@/native/style_hooks';
import { report_crash } from '../crash_reports';
import { useLook } from '../hooks/look';
import type { NativeComponent } from '../nativeComponentRegistry';
import { Picture } from '../Picture';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import { read } from '../styles/rules';
import { AspectRatioHelper } from './AspectRatioHelper';
import { frame_style } from './Shape';

const look = element_look(
  frame_style,
  border_style,
  placement_style,
  opacity_style,
  rotation_style,
  shadow_style,
);

/**
 * A missing setting is read as 'rescale'. A value not listed gives undefined, which leaves the fit
 * to Picture.
 */
const fits = new Map<unknown, 'contain' | 'fill' | 'cover'>([
  ['rescale', 'contain'],
  ['adjust_height', 'contain'],
  ['stretch', 'fill'],
  ['zoom', 'cover'],
]);

const get_picture = (instance: ElementInstance) => ({
  src: read(instance, 'src'),
  alt: read(instance, 'alt_tag'),
  fit: fits.get(read(instance, 'stretch_or_rescale') ?? 'rescale'),
});

export const ImageElement: NativeComponent = ({ instance }) => {
  const { src, alt, fit } = useLook(instance, get_picture) ?? {};
  const [shown, set_shown] = useState<{ instance: ElementInstance; ratio: number }>();
  // Holds the address that failed and not a mere flag, so a new src is first tried as it is. If
  // the decoded form fails too, the same text is stored again, nothing changes and there is no
  // third try.
  const [undecodable, set_undecodable] = useState<string>();

  function report(error: string): void {
    if (error === 'Downloaded image decode failed' && src.startsWith('data:image/svg')) {
      set_undecodable(src);
    }
    report_crash(new Error(without_secrets(error, src)), {
      message: 'Native image component error',
      src: public_part(src),
    });
  }
  return (
    <ElementView instance={instance} look={look}>
      <Picture
        style={styles.picture}
        source={src && src === undecodable ? decode_escapes(src) : optimize_image(src)}
        // In a browser the label alone is read out.
        alt={alt}
        accessibilityLabel={alt}
        contentFit={fit}
        testID={instance.toUniqueString()}
        onLoad={({ source: { width, height } }) => set_shown({ instance, ratio: width / height })}
        onError={({ error }) => report(error)}
      />
      <AspectRatioHelper
        instance={instance}
        dynamicAspectRatio={shown?.instance === instance ? shown.ratio : undefined}
      />
    </ElementView>
  );
};
ImageElement.looks = [look, get_picture];

/** A percent sign that begins no escape stays. */
const decode_escapes = (address: string): string =>
  address.replace(/(?:%[\da-f]{2})+/gi, (escapes) => {
    // A whole run of escapes is decoded together, since one character may take several: %C3%A9 is
    // é, but %C3 alone is invalid.
    try {
      return decodeURIComponent(escapes);
    } catch {
      // A run that isn't valid UTF-8, such as %FF, makes decodeURIComponent throw and is kept as
      // written.
      return escapes;
    }
  });

/** A query may hold a key, and a data address is somebody's picture. */
const public_part = (address: string): string =>
  address.startsWith('data:')
    ? (address.split(',', 1)[0] as string)
    : (address.split('?', 1)[0] as string);

/**
 * The known address goes first, while it is still whole; then other web addresses lose their
 * queries, and data addresses everything from the first comma on. The replacement is a function
 * because in a plain string a dollar sign would have a special meaning. "Could not load
 * data:image/png;base64,AAAA" becomes "Could not load data:image/png;base64".
 */
export const without_secrets = (error: string, address: string): string =>
  error
    .replaceAll(address, () => public_part(address))
    .replace(/\bhttps?:[^\s"')]+/g, public_part)
    // What follows the kind of the data may be anything.
    .replace(/(\bdata:[^,]*),.*/s, '$1');

const styles = StyleSheet.create({
  picture: { ...StyleSheet.absoluteFill, minHeight: 1 },
});
