import { useTheme } from '@react-navigation/native';
import {
  createNativeStackNavigator,
  type NativeStackScreenProps,
} from '@react-navigation/native-stack';
import { type ComponentProps, useState } from 'react';
import { SheetLayer } from '../sheet_layer';
import { PageScreen } from './PageScreen';
import type { StackScreens, ViewRouteParams } from './route_params';
import { first_options } from './screen_options';

/** Told when a screen of the stack gets the focus. */
type Listeners = (screen: { route: { params: ViewRouteParams } }) => { focus(): void };

interface Props {
  /** Of the first view. */
  initialParams: ViewRouteParams;
  stackListeners?: Listeners;
  modalListeners?: Listeners;
}

const Stack = createNativeStackNavigator<StackScreens>();

const on_light = { headerShown: false };
/** An iPhone asks the screen alone for the colour of its status bar. */
const on_dark = { ...on_light, statusBarStyle: 'light' } as const;

/** Views one over the other, and modals over them. */
export function StackRoot({ initialParams, stackListeners, modalListeners }: Props) {
  const [first_alone] = useState(() => only_first(initialParams));
  const { dark } = useTheme();
  return (
    <Stack.Navigator screenOptions={dark ? on_dark : on_light} UNSTABLE_router={first_alone}>
      <Stack.Screen
        name="StackNavigation"
        component={PageScreen}
        options={({ route: { params } }) => ({
          gestureEnabled: params.canGoBack !== false,
          ...first_options(params.viewId),
        })}
        listeners={stackListeners}
      />
      <Stack.Screen
        name="ModalNavigation"
        component={StackRootScreen}
        options={{
          presentation: 'modal',
          animation: 'slide_from_bottom',
          gestureDirection: 'vertical',
        }}
        listeners={modalListeners}
      />
    </Stack.Navigator>
  );
}

/** A screen's own "initialParams" would be handed to each view that is pushed later, too. */
const only_first =
  (params: ViewRouteParams): ComponentProps<typeof Stack.Navigator>['UNSTABLE_router'] =>
  (router) => ({
    getInitialState: (options) =>
      router.getInitialState({ ...options, routeParamList: { StackNavigation: params } }),
  });

/** A modal: its sheets open over it, and so do the views that are pushed in it. */
export function StackRootScreen({
  route,
}: NativeStackScreenProps<StackScreens, 'ModalNavigation'>) {
  return (
    <SheetLayer>
      <StackRoot initialParams={route.params} />
    </SheetLayer>
  );
}
