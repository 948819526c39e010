import type { Store } from './store';

/** Kept among the page's own entries; in memory where the page may keep none. */
export function open_store(id: string): Store {
  const page = page_entries();
  return page ? within(page, `${id}/`) : in_memory();
}

function page_entries(): Storage | undefined {
  try {
    return globalThis.localStorage;
  } catch {
    // A browser that is told to keep nothing refuses the mere question.
    return undefined;
  }
}

function within(page: Storage, prefix: string): Store {
  const getAllKeys = () =>
    Object.keys(page)
      .filter((key) => key.startsWith(prefix))
      .map((key) => key.slice(prefix.length));
  return {
    getItem: (key) => page.getItem(prefix + key) ?? undefined,
    setItem: (key, value) => page.setItem(prefix + key, value),
    removeItem: (key) => page.removeItem(prefix + key),
    getAllKeys,
    clear: () => {
      for (const key of getAllKeys()) page.removeItem(prefix + key);
    },
  };
}

function in_memory(): Store {
  const entries = new Map<string, string>();
  return {
    getItem: (key) => entries.get(key),
    setItem: (key, value) => {
      entries.set(key, value);
    },
    removeItem: (key) => {
      entries.delete(key);
    },
    getAllKeys: () => [...entries.keys()],
    clear: () => entries.clear(),
  };
}
