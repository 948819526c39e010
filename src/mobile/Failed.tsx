import { useEffect } from 'react';
import { Button, StyleSheet, Text, View } from 'react-native';
import { restart } from './run_app';
import { hide_splash_screen } from './splash_screen';

/** Stands in for an app that can't be shown. There may be none to take texts from. */
export function Failed() {
  useEffect(hide_splash_screen, []);
  return (
    <View style={styles.message}>
      <Text style={styles.text}>The app has run into a problem.</Text>
      <Button title="Try again" onPress={restart} />
    </View>
  );
}

const styles = StyleSheet.create({
  message: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 24,
    backgroundColor: 'white',
  },
  text: { color: 'black', fontSize: 17, textAlign: 'center' },
});
