import { class_registry } from '@/u/shared/class_registry';

/** The classes of database values. */
export const { add, offer, get, create, has, is, list } = class_registry('Unknown db value type');
