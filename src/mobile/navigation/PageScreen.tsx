/*
 * Shows one view as a screen of the stack and ties the life of its instance to that of the screen.
 * The instance is made once, on the first render; effects then announce it as open, answer its
 * messages and finally close and destroy it. Focus decides which instance is the bridge's current
 * view. Title and status bar flow the other way, from the instance's properties into the
 * navigator's options.
 */
import { useFocusEffect, useIsFocused, useTheme } from '@react-navigation/native';
import type { NativeStackScreenProps } from '@react-navigation/native-stack';
import are_equal from 'fast-deep-equal';
import { useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { StatusBar, type StatusBarProps } from 'react-native';
import { announce_page_events } from '@/core/core_events/announce_page_events';
import type { ElementInstance } from '@/core/element_instance';
import { set_cover } from '@/core/element_instance/cover';
import type { Root } from '@/lang/elements/Root';
import { or_throw } from '@/lib';
import { owner_error } from '@/logger';
import { useProperties } from '../hooks/watchers';
import { NativeElement } from '../NativeElement';
import { page_drawn } from '../run_app';
import { useNavigationActions } from './navigationActions';
import { gets_focus, view_closes, view_opens } from './open_views';
import { is_out_of_sight } from './out_of_sight';
import { answer_page_messages } from './page_messages';
import { read_ahead } from './read_ahead';
import { destroy_when_idle, show_root } from './root_instances';
import { type StackScreens, updateCustomProps, type ViewRouteParams } from './route_params';
import { first_options, screen_options } from './screen_options';

export { updateCustomProps };

type Props = NativeStackScreenProps<StackScreens, 'StackNavigation'>;

/** The screen of one view. Each has an instance of the view of its own, also when it opens twice. */
export function PageScreen(props: Props) {
  // The initialiser runs for the first render only, so later changes of the route's parameters
  // don't open another instance.
  const [page] = useState(() => open_page(props.route.params));
  return page ? <OpenPage {...props} page={page} /> : null;
}

function open_page(params: ViewRouteParams): ElementInstance | undefined {
  const element = or_throw().app().page(params.viewId);
  if (!element?.exists()) {
    const display = 'A view can not be opened, because it was deleted';
    owner_error(display, { display, view_id: params.viewId });
    return undefined;
  }
  const page = show_root(element);
  updateCustomProps(page, params);
  // Tests for presence, not truth: a false that was passed is written, and an absent parameter
  // leaves the state alone.
  if ('canUpdateViaRefresh' in params) {
    page.state('can_update_via_refresh', params.canUpdateViaRefresh);
  }
  return page;
}

function OpenPage({ page, navigation, route }: Props & { page: ElementInstance }) {
  const actions = useNavigationActions();
  // One object for the screen's whole life, refilled on each render. Callbacks that hold it reach
  // the latest navigation and actions, and the layout effect, which depends on it, doesn't close
  // and reopen the view each time.
  const [place] = useState(() => ({ navigation, ...actions }));
  Object.assign(place, { navigation }, actions);

  useLayoutEffect(() => {
    set_cover(page, () => is_out_of_sight(place.navigation, route));
    view_opens(page);
    answer_page_messages(page, place);
    // It may be tapped before the effects of its focus.
    if (place.navigation.isFocused()) or_throw().native_bridge.currentView = page;
    // The beforeRemove listener below makes the same call, so view_closes has to bear being called
    // twice for one page.
    return () => view_closes(page);
  }, [page, place, route]);
  // Later than that: fields that go with the view still tell what was typed into them.
  useEffect(() => () => destroy_when_idle(page), [page]);
  useEffect(() => announce_page_events(page), [page]);
  useEffect(page_drawn, []);
  useEffect(() => read_ahead(page.element as Root), [page]);
  // A screen hears of it before the view leaves it.
  useEffect(
    () => navigation.addListener('beforeRemove', () => view_closes(page)),
    [page, navigation],
  );
  // The callback must keep its identity: useFocusEffect runs again whenever it gets a new one,
  // which would report the focus on every render.
  useFocusEffect(
    useCallback(() => {
      or_throw().native_bridge.currentView = page;
      gets_focus(page);
    }, [page]),
  );

  const [title, show_status_bar] = useProperties(page, ['title', 'show_status_bar']);
  // What the navigator was last given, starting with the options that the stack sets for the
  // screen itself. Equal options are not sent again, and changing this object causes no render.
  const [told] = useState(() => ({ options: first_options(page.element_id()) }));
  useLayoutEffect(() => {
    const options = screen_options(page.element, title, show_status_bar);
    if (are_equal(options, told.options)) return;
    told.options = options;
    navigation.setOptions(options);
  }, [navigation, page, told, title, show_status_bar]);

  return (
    <>
      <FocusAwareStatusBar hidden={!show_status_bar} animated />
      <NativeElement instance={page} />
    </>
  );
}

/** One status bar serves all screens: that of the view which has the focus. */
export function FocusAwareStatusBar(props: StatusBarProps) {
  const { dark } = useTheme();
  // Screens underneath stay mounted, so without this their status bars would compete with the
  // focused one.
  if (!useIsFocused()) return null;
  return <StatusBar barStyle={dark ? 'light-content' : 'default'} {...props} />;
}
