/** The views of the comparison as somebody would write them in React Native, in the same stack. */
import 'expo';
import {
  createNavigationContainerRef,
  NavigationContainer,
  StackActions,
} from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { useState } from 'react';
import {
  AppRegistry,
  Pressable,
  type RootTag,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import Svg, { Path } from 'react-native-svg';

/**
 * `undefined` means that a view takes no parameters. The three names must be those of the
 * `Stack.Screen` elements in `App`, and `steps.open` pushes two of them.
 */
const Stack = createNativeStackNavigator<{
  first: undefined;
  groups: undefined;
  texts: undefined;
}>();
/**
 * Made outside of the components, so that `steps` can navigate without a hook. It leads somewhere
 * only once the `NavigationContainer` that gets it as `ref` has mounted.
 */
const navigation = createNavigationContainerRef();

/**
 * An `inner` of 10 with the padding of its `group` above and below takes 18, which is less than
 * the `minHeight` of 30: so each group is 30 high, and 34 with its margin.
 */
const styles = StyleSheet.create({
  view: { backgroundColor: '#FFFFFF' },
  content: { flexGrow: 1 },
  group: {
    flexShrink: 0,
    flexDirection: 'column',
    minHeight: 30,
    marginTop: 4,
    padding: 4,
    backgroundColor: '#3B6E8F',
    borderRadius: 8,
  },
  box: { flexShrink: 0, overflow: 'hidden' },
  text: { fontSize: 16, color: '#000000' },
  button: {
    flexShrink: 0,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    height: 48,
    backgroundColor: '#3B6E8F',
  },
  label: { fontSize: 14, color: '#FFFFFF' },
  inner: { flexShrink: 0, minHeight: 10, backgroundColor: '#FFFFFF' },
});

/**
 * Drawn in units of the `viewBox` of 256 by 256, which `Svg` scales down to 24 by 24.
 */
const star =
  'M234.5 114.4l-45.1 39.3 13.5 58.6a16 16 0 01-23.8 17.3l-51.1-31-51 31a16 16 0 01-23.8-17.3l13.5-58.6-45.2-39.3a16 16 0 019.1-28l59.5-5.2 23.1-55.3a15.9 15.9 0 0129.4 0l23.1 55.3 59.5 5.2a16 16 0 019.1 28z';

/**
 * The stack starts here, as its screen comes first in the navigator. It draws nothing of its own,
 * so a view that is pushed brings all the content there is.
 */
const First = () => <View />;

/**
 * 0 to 99. They serve as keys too, so they must differ from each other.
 */
const numbers = Array.from({ length: 100 }, (_, number) => number);

/** The first one has a colour of its own, which may change. */
function Changing() {
  // The state lives here and not in `Groups`, so that a new colour renders this one component and
  // not the hundred groups around it.
  const [backgroundColor, set] = useState('#FFFFFF');
  // Runs at each render, which does no harm as React keeps the same setter. The global exists only
  // after `groups` has been opened, and each opening replaces it with the setter of the new view.
  globalThis.set_colour = set;
  // The colour comes after `styles.inner`, as the later style wins over the white there.
  return <View style={[styles.inner, { backgroundColor }]} />;
}

/**
 * Only 0 is falsy, so the first group gets `Changing` and the groups 1 to 99 get a plain view.
 */
const Groups = () => (
  <ScrollView style={styles.view} contentContainerStyle={styles.content}>
    {numbers.map((number) => (
      <View key={number} style={styles.group}>
        {number ? <View style={styles.inner} /> : <Changing />}
      </View>
    ))}
  </ScrollView>
);

/**
 * The texts and the buttons are two arrays among the children, so the keys 0 to 19 may occur in
 * both without a clash.
 */
const Texts = () => (
  <ScrollView style={styles.view} contentContainerStyle={styles.content}>
    {numbers.map((number) => (
      <View key={number} style={styles.box}>
        <Text style={styles.text}>Text {number}</Text>
      </View>
    ))}
    {numbers.slice(0, 20).map((number) => (
      <Pressable key={number} role="button" style={styles.button}>
        <Svg width={24} height={24} viewBox="0 0 256 256">
          <Path d={star} fill="#FFFFFF" />
        </Svg>
        <Text style={styles.label}>Button {number}</Text>
      </Pressable>
    ))}
  </ScrollView>
);

/**
 * Without headers and without a title for the document, navigation changes nothing but the views
 * themselves.
 */
const App = () => (
  <SafeAreaProvider>
    <NavigationContainer ref={navigation} documentTitle={{ enabled: false }}>
      <Stack.Navigator screenOptions={{ headerShown: false }}>
        <Stack.Screen name="first" component={First} />
        <Stack.Screen name="groups" component={Groups} />
        <Stack.Screen name="texts" component={Texts} />
      </Stack.Navigator>
    </NavigationContainer>
  </SafeAreaProvider>
);

/**
 * It has to be `var`: what `let` or `const` declare doesn't become a property of `globalThis`.
 */
declare global {
  var set_colour: (colour: string) => void;
  /** How the measurement opens and leaves the view. */
  var steps: { open(name: 'groups' | 'texts'): void; leave(): void; is_ready(): boolean };
}
// `push` adds a new screen even if one of that name is open, so each `open` needs its own `leave`
// to get back to `first`. Callers should wait until `is_ready` gives true, since before that there
// is no navigator to take the action.
globalThis.steps = {
  open: (name) => navigation.dispatch(StackActions.push(name)),
  leave: () => navigation.goBack(),
  is_ready: () => navigation.isReady(),
};

// The name must be the same as in `runApplication` below, which looks the component up by it.
AppRegistry.registerComponent('main', () => App);
/**
 * On the web the root is an element of the document, whereas the type of React Native expects a
 * tag: hence the cast by way of `unknown`.
 */
const rootTag = document.getElementById('root') as unknown as RootTag;
AppRegistry.runApplication('main', { rootTag, initialProps: {} });
