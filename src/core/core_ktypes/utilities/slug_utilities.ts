interface SlugLookup {
  appname: string;
  app_version: string;
  type: string | null | undefined;
  slug_value: string | null | undefined;
}

/** No thing can be searched by its slug yet, so none is found. */
export function get_thing_id_from_slug(_lookup: SlugLookup): string | null {
  return null;
}
