import { SUBTAB_CONTAINERS } from './settings_sections';

/** The sub-tabs of the editor's settings tab. */
export type SubTabKey = keyof typeof SUBTAB_CONTAINERS;

/** Those from before the runtime's versions and mobile apps had settings of their own. */
export const LEGACY_SUBTAB_NAMES: readonly SubTabKey[] = [
  'General',
  'Domain',
  'Language',
  'Metatags',
  'API',
  'Sub apps',
];

export const isValidSubTabKey = (key: string | null | undefined): key is SubTabKey =>
  !!key && Object.hasOwn(SUBTAB_CONTAINERS, key);
export const isLegacySubTab = (key: string | null | undefined): boolean =>
  LEGACY_SUBTAB_NAMES.some((name) => name === key);
