/*
 * Hands the loader the font's address as it is, with no asset around it.
 */
import { loadAsync } from 'expo-font';

export const register_font = (name: string, file: string): Promise<void> =>
  loadAsync({ [name]: file });
