export { View as BareView } from 'react-native';
