import { type BottomTabScreenProps, createBottomTabNavigator } from '@react-navigation/bottom-tabs';
import { useIsFocused } from '@react-navigation/native';
import { Fragment, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { Platform, StyleSheet, View, type ViewStyle } from 'react-native';
import { findTabItem, getPageTabBar } from '@/core/core_elements/shared/tab_bar_utils';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import { first_window_margins } from '@/platform/window_margins';
import { NativeElement } from '../NativeElement';
import { type TabScreen as TabScope, TabScreenContext } from '../scopes/TabScreenContext';
import { destroy_when_idle, show_root } from './root_instances';
import { parameters_in, type ViewRouteParams } from './route_params';
import { StackRoot } from './StackRoot';
import { type ShownTabs, TabBarContext } from './TabBarContext';

export { TabScreenContext };

interface EntryProps {
  initialView: string;
  /** What the first view is opened with. */
  initialData?: Record<string, unknown>;
}

/** One stack of views. */
export function NoTabEntrypoint({ initialView, initialData }: EntryProps) {
  return <StackRoot initialParams={{ ...parameters_in(initialData), viewId: initialView }} />;
}

/** By the ids of the tab items. */
type TabScreens = Record<string, ViewRouteParams>;

const Tabs = createBottomTabNavigator<TabScreens>();

/** A stack of views for each item of the app's tab bar. */
export function TabEntrypoint({
  tabBar,
  initialView,
  initialData,
}: EntryProps & { tabBar: GenericElement }) {
  const parameters = parameters_in(initialData);
  const first_item = findTabItem(tabBar, initialView);
  const [scope] = useState(() => open_tab_bar(tabBar, initialView));
  const [bar] = useState(<NativeElement instance={scope.tabBarInstance} />);
  useEffect(() => () => destroy_when_idle(scope.tabBarInstance), [scope]);

  return (
    <TabScreenContext value={scope}>
      <Tabs.Navigator
        initialRouteName={first_item?.id() ?? initialView}
        screenOptions={{
          headerShown: false,
          tabBarStyle: {
            position: 'relative',
            backgroundColor: 'transparent',
            height: first_height(tabBar),
          },
        }}
        tabBar={({ state, navigation }) => (
          <TabBar state={state} navigation={navigation}>
            {bar}
          </TabBar>
        )}
      >
        {!first_item && (
          <Tabs.Screen
            name={initialView}
            component={TabScreen}
            initialParams={{ ...parameters, viewId: initialView, notIncludedInTabBar: true }}
          />
        )}
        {tabBar
          .elements()
          .to_array()
          .map((item) => (
            <Tabs.Screen
              key={item.id()}
              name={item.id() as string}
              component={TabScreen}
              initialParams={{ ...parameters, viewId: item.get_static_property('target_view') }}
            />
          ))}
      </Tabs.Navigator>
    </TabScreenContext>
  );
}

/** The navigator draws itself again when it hears how high the bar is: that is nothing new to the bar. */
function TabBar({ state, navigation, children }: ShownTabs & { children: ReactNode }) {
  const tabs = useMemo(() => ({ state, navigation }), [state, navigation]);
  return <TabBarContext value={tabs}>{children}</TabBarContext>;
}

/** Of the bar, as far as it is known before that is drawn: where it was wrong, the views are drawn again. */
function first_height(bar: GenericElement): number | undefined {
  const least: unknown = bar.get_styleable_static_property('min_height_css', true);
  if (typeof least !== 'string' || !least.endsWith('px')) return undefined;
  return Number.parseInt(least, 10) + (first_window_margins()?.insets.bottom ?? 0);
}

function open_tab_bar(element: GenericElement, first_view: string): TabScope {
  const tabBarInstance = show_root(element);
  const setHidden = (hidden: boolean) => tabBarInstance.state('tab_bar_hidden', hidden);
  // Later the focus decides, which comes only after the first frame.
  if (hides_tab_bar(first_view)) setHidden(true);
  return { setHidden, tabBarInstance };
}

function hides_tab_bar(viewId: string): boolean {
  const view = or_throw().app().page(viewId);
  return !!view?.exists() && !getPageTabBar(view);
}

type TabScreenProps = BottomTabScreenProps<TabScreens>;

function TabScreen({ route }: TabScreenProps) {
  const scope = useContext(TabScreenContext);
  return (
    <OpenTab>
      <StackRoot
        initialParams={route.params}
        stackListeners={({ route: { params } }) => ({
          focus: () => scope?.setHidden(hides_tab_bar(params.viewId)),
        })}
        modalListeners={() => ({ focus: () => scope?.setHidden(true) })}
      />
    </OpenTab>
  );
}

/** Phones take a closed tab off the screen. In a browser the keyboard would go through what lies in it. */
const OpenTab = Platform.OS === 'web' ? OpenTabOfBrowser : Fragment;

function OpenTabOfBrowser({ children }: { children: ReactNode }) {
  const is_open = useIsFocused();
  return <View style={[styles.tab, !is_open && styles.closed]}>{children}</View>;
}

const styles = StyleSheet.create({
  tab: { flex: 1 },
  closed: { visibility: 'hidden' } as ViewStyle,
});
