import { appData } from './app/index.ts';
import { definition } from './served_app.ts';

/** The served app as everybody may know it. Builds take in this value alone (`ship_apps`), for the definition has keys. */
export const shipped = appData('', definition);
