import type { NativeStackScreenProps } from '@react-navigation/native-stack';
import { is_in_open_tab } from './navigationActions';
import type { StackScreens } from './route_params';

type Screen = NativeStackScreenProps<StackScreens>;

/**
 * Whether the user can't see a screen: another view lies over it, or its tab is closed. Of what lies
 * under a modal phones show a part. It holds as soon as a step is made, before anything is drawn.
 */
export function is_out_of_sight(navigation: Screen['navigation'], route: Screen['route']): boolean {
  const { routes } = navigation.getState();
  const above = routes.slice(routes.findIndex(({ key }) => key === route.key) + 1);
  return above.some(({ name }) => name === 'StackNavigation') || !is_in_open_tab(navigation);
}
