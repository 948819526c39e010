import { on_demand } from '@/u/shared/on_demand';
import { shared_packages } from './shared_packages';

/** A browser loads nothing for plugins that the app wouldn't load without them. */
export const packages = on_demand<unknown>(shared_packages);
