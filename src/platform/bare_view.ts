/**
 * The platform's own view, without the component around it, which costs as much as the view: it translates the
 * names by which browsers know things. So nothing that begins with `aria-` may be given to this one.
 */
export { unstable_NativeView as BareView } from 'react-native';
