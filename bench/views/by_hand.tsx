/** The views of the comparison as somebody would write them in React Native, in the same stack. */
import 'expo';
import {
  createNavigationContainerRef,
  NavigationContainer,
  StackActions,
} from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { useState } from 'react';
import { AppRegistry, type RootTag, ScrollView, StyleSheet, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';

const Stack = createNativeStackNavigator<{ first: undefined; groups: undefined }>();
const navigation = createNavigationContainerRef();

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
  inner: { flexShrink: 0, minHeight: 10, backgroundColor: '#FFFFFF' },
});

const First = () => <View />;

const numbers = Array.from({ length: 100 }, (_, number) => number);

/** The first one has a colour of its own, which may change. */
function Changing() {
  const [backgroundColor, set] = useState('#FFFFFF');
  globalThis.set_colour = set;
  return <View style={[styles.inner, { backgroundColor }]} />;
}

const Groups = () => (
  <ScrollView style={styles.view} contentContainerStyle={styles.content}>
    {numbers.map((number) => (
      <View key={number} style={styles.group}>
        {number ? <View style={styles.inner} /> : <Changing />}
      </View>
    ))}
  </ScrollView>
);

const App = () => (
  <SafeAreaProvider>
    <NavigationContainer ref={navigation} documentTitle={{ enabled: false }}>
      <Stack.Navigator screenOptions={{ headerShown: false }}>
        <Stack.Screen name="first" component={First} />
        <Stack.Screen name="groups" component={Groups} />
      </Stack.Navigator>
    </NavigationContainer>
  </SafeAreaProvider>
);

declare global {
  var set_colour: (colour: string) => void;
  /** How the measurement opens and leaves the view. */
  var steps: { open(): void; leave(): void; is_ready(): boolean };
}
globalThis.steps = {
  open: () => navigation.dispatch(StackActions.push('groups')),
  leave: () => navigation.goBack(),
  is_ready: () => navigation.isReady(),
};

AppRegistry.registerComponent('main', () => App);
const rootTag = document.getElementById('root') as unknown as RootTag;
AppRegistry.runApplication('main', { rootTag, initialProps: {} });
