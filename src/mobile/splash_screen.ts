import * as SplashScreen from 'expo-splash-screen';
import { wait_for_lib } from '@/lib';
import { info, warn } from '@/logger';
import { after_first_view } from './first_view';

/** Keeps the platform's own screen up until there is something to show. */
export function keep_splash_screen(): void {
  SplashScreen.preventAutoHideAsync().catch((err) => {
    wait_for_lib(() => warn('Error showing splash screen', { err }));
  });
}

export function hide_splash_screen(): void {
  const date = Date.now();
  after_first_view(() => info('Hiding splash screen', { date }));
  SplashScreen.hideAsync().catch((err) => warn('Error hiding splash screen', { err }));
}
