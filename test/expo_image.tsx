/** In place of the library, whose modules only a bundler can join. */
import { type ImageProps, Image as Picture } from 'react-native';

export const Image = (props: ImageProps) => <Picture {...props} />;
