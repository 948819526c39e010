import { NavigationContainer } from '@react-navigation/native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { GestureRoot } from '@/platform/gesture_device';
import { KeyboardProvider } from '@/platform/keyboard';
import { NativeElement } from './NativeElement';
import { NoTabEntrypoint } from './navigation/entrypoints';
import { PageScreen } from './navigation/PageScreen';
import { StackRoot } from './navigation/StackRoot';

/**
 * Runs the code of what stands around every first view: to name a part runs its module. For a start that
 * waits while the phone reads files on a thread of its own.
 */
export function load_frame(): void {
  try {
    void [SafeAreaProvider, NavigationContainer, GestureRoot, KeyboardProvider];
    void [NoTabEntrypoint, StackRoot, PageScreen, NativeElement];
  } catch {
    // What can't run fails again when it is drawn, where that is told.
  }
}
