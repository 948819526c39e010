import { open_store } from '@/platform/store';

/**
 * The runtime's one store on the device. It holds JSON texts of the client storage beside raw texts
 * that other modules of the shell write.
 */
export const { getItem, setItem, removeItem, getAllKeys, clear } = open_store('local-storage');
