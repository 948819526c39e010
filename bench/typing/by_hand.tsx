/** One text field, as somebody would write it in React Native. */
import { useState } from 'react';
import { AppRegistry, type RootTag, TextInput } from 'react-native';

function App() {
  const [text, setText] = useState('');
  return <TextInput placeholder="0" value={text} onChangeText={setText} />;
}

AppRegistry.registerComponent('main', () => App);
const rootTag = document.getElementById('root') as unknown as RootTag;
AppRegistry.runApplication('main', { rootTag, initialProps: {} });
