import type { AppData } from '@/mobile/App';
import { app_fonts } from './look.ts';

/** The app's data for whoever finds its server there. */
export const at_address = (base_url: string, data: Omit<AppData, 'base_url'>): AppData => ({
  ...data,
  base_url,
  app_fonts: app_fonts(base_url),
});
