/*
 * Puts up the app's root: nothing is drawn until the font promise has settled and the opening link
 * is worked out, then one navigation container surrounds the gesture, keyboard, layout and sheet
 * providers with the entry view inside. The view to start from is state of `useInitialURL`.
 * `resetView` replaces that state, and because its key is also the container's key, a new key
 * mounts the navigation afresh. The effects are set up even while nothing is drawn yet, so push
 * handling is already waiting for the first view by then.
 */
import { NavigationContainer } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { LogBox, StyleSheet } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { getGlobalTabBar } from '@/core/core_elements/shared/tab_bar_utils';
import { GestureRoot } from '@/platform/gesture_device';
import { KeyboardProvider } from '@/platform/keyboard';
import { LayoutRules } from '@/platform/layout_rules';
import { first_window_margins } from '@/platform/window_margins';
import { after_first_view } from './first_view';
import { setupPushNotificationHandling } from './native_bridge/push_notifications';
import { app_theme } from './navigation/app_theme';
import { NoTabEntrypoint, TabEntrypoint } from './navigation/entrypoints';
import { type ResetView, ResetViewProvider } from './navigation/navigationActions';
import { note_touch } from './navigation/open_views';
import { RootSizingProvider } from './navigation/rootSizing';
import { fonts_of_app } from './ota/fonts';
import { SheetLayer } from './sheet_layer';
import { hide_splash_screen } from './splash_screen';
import { type FirstView, first_view, useInitialURL } from './useInitialURL';

// Modals hold a stack of their own, with screens of the same names.
LogBox.ignoreLogs(['Found screens with the same name nested inside one another']);

/** The running app: its navigation on the first view, once fonts and the opening link are known. */
export function RootView({ previewView }: { previewView?: string }) {
  const { firstView, setFirstView, processing } = useInitialURL(previewView);
  const [fontsReady, setFontsReady] = useState(false);
  const [theme] = useState(app_theme);

  useEffect(() => {
    // With `finally`, fonts that fail to load still let the app open; with `then`, the root would
    // stay empty for good.
    void fonts_of_app().finally(() => setFontsReady(true));
  }, []);
  // The function is itself the effect, so what it returns is run as the cleanup on unmount.
  useEffect(follow_push_token, []);
  useEffect(hide_splash_screen, []);
  useEffect(() => {
    if (!fontsReady) return undefined;
    // Waits one timer turn after the commit in which the fonts became ready. Where no web preview
    // has set the global, the call does nothing.
    const timer = setTimeout(() => globalThis.native_web_preview?.hideSplashScreen());
    return () => clearTimeout(timer);
  }, [fontsReady]);

  // Stays the same function from draw to draw for as long as `setFirstView` does, so what reads it
  // from the provider sees no change.
  const resetView = useCallback<ResetView>(
    (viewId, data) => setFirstView(first_view(viewId, data)),
    [setFirstView],
  );

  // Has to stay below the hooks: returning before one of them would change their number between
  // draws, which React refuses.
  const isReady = fontsReady && !processing;
  if (!isReady) return null;

  return (
    // Without margins the first draw would wait for a report of them.
    <SafeAreaProvider initialMetrics={first_window_margins()}>
      <NavigationContainer
        key={firstView.key}
        theme={theme}
        // A browser's page keeps its own title, whichever view is open.
        documentTitle={{ enabled: false }}
      >
        <GestureRoot style={StyleSheet.absoluteFill} onStartShouldSetResponderCapture={touched}>
          <KeyboardProvider>
            <LayoutRules>
              <ResetViewProvider resetView={resetView}>
                <RootSizingProvider style={StyleSheet.absoluteFill}>
                  <SheetLayer>
                    <Entrypoint firstView={firstView} />
                  </SheetLayer>
                </RootSizingProvider>
              </ResetViewProvider>
            </LayoutRules>
          </KeyboardProvider>
        </GestureRoot>
      </NavigationContainer>
    </SafeAreaProvider>
  );
}

/** Hears of each touch, and leaves it to whom it is meant for. */
function touched(): boolean {
  // React Native asks capture handlers from the outermost view inwards, so the root is told before
  // any view within it. Answering true would make the root the responder, and the buttons inside
  // would lose the touch.
  note_touch();
  return false;
}

/** Nobody waits for it. */
function follow_push_token(): () => void {
  // Stays undefined until the first view has been seen. An unmount before that has only
  // `take_back` to call; a later one also ends what was set up.
  let end: (() => void) | undefined;
  const take_back = after_first_view(() => {
    end = setupPushNotificationHandling();
  });
  return () => {
    take_back();
    end?.();
  };
}

function Entrypoint({ firstView }: { firstView: FirstView }) {
  const entry = { initialView: firstView.viewId, initialData: firstView.data };
  const tabBar = getGlobalTabBar();
  // No tab bar and a tab bar without elements both count as none, as undefined and 0 are equally
  // falsy.
  return tabBar?.elements().length ? (
    <TabEntrypoint tabBar={tabBar} {...entry} />
  ) : (
    <NoTabEntrypoint {...entry} />
  );
}
