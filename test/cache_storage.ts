/** The browser's store of replies, in memory, for tests that run without a browser. */
export function cache_storage() {
  const caches = new Map<string, Map<string, Response>>();
  return {
    async open(name: string) {
      const entries = caches.get(name) ?? new Map<string, Response>();
      caches.set(name, entries);
      return {
        match: async (path: string) => entries.get(path)?.clone(),
        put: async (path: string, reply: Response) => void entries.set(path, reply),
        delete: async (path: string) => entries.delete(path),
        keys: async () => [...entries.keys()].map((path) => ({ url: `http://page${path}` })),
      };
    },
  };
}
