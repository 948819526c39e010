import { FONT_VARIANT_TO_NAME } from '@/constants/fonts';
import { PAUSES_FOR_LOST_FILES } from '@/constants/time';

/* Tells a browser where fonts are. It loads one when a text first needs it, or somebody asks for it. */

const weights = new Map(
  Object.entries(FONT_VARIANT_TO_NAME).map(([weight, name]) => [name.toLowerCase(), weight]),
);

/** "SemiBold" is "600". */
export const weight_of = (name: string): string | undefined => weights.get(name.toLowerCase());

/** Of a file's name the end: "SemiBold", "Italic" or "700italic". */
function face_of(variant: string): FontFaceDescriptors {
  const [, weight = '', slant] = /^(.*?)(italic)?$/i.exec(variant) ?? [];
  return {
    weight: weight_of(weight) ?? (weight || '400'),
    style: slant ? 'italic' : 'normal',
  };
}

export function add_face(
  family: string,
  address: string,
  variant: string,
  [pause, ...pauses]: readonly number[] = PAUSES_FOR_LOST_FILES,
): FontFace {
  // A whole address has no quotes left.
  const { href } = new URL(address, document.baseURI);
  const face = new FontFace(family, `url("${href}")`, face_of(variant));
  document.fonts.add(face);
  const ask_again = () => {
    document.fonts.delete(face);
    add_face(family, address, variant, pauses);
  };
  face.loaded.catch(() => pause && setTimeout(ask_again, pause));
  return face;
}

/** Resolves once it is there. */
export function add_stylesheet(href: string): Promise<HTMLLinkElement> {
  const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href });
  const loaded = new Promise<HTMLLinkElement>((resolve, reject) => {
    link.addEventListener('load', () => resolve(link));
    link.addEventListener('error', () => reject(new Error(`There is no stylesheet at ${href}`)));
  });
  // Those who only add it don't wait.
  loaded.catch(() => {});
  document.head.append(link);
  return loaded;
}
