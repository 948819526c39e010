import './prelude';
import { AppRegistry } from 'react-native';
import { App } from './App';
import { setup } from './setup';

setup();
AppRegistry.registerComponent('main', () => App);
