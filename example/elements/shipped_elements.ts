import { appData } from '../app/index.ts';
import { definition } from './definition.ts';

/** Builds take in this value alone (`ship_apps`). */
export const shipped = appData('', definition);
