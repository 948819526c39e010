import { useEffect, useSyncExternalStore } from 'react';
import { parse } from 'react-native-svg';
import { findIcon, icon_places } from '@/constants/icon_sets';
import { error, log } from '@/logger';
import type { KestroError } from '@/u/shared/errors';
import { downloadAsset } from '../ota/assets';

/** What is drawn of an icon, and the box that it is drawn in. */
interface Drawing {
  viewBox: string;
  content: NonNullable<ReturnType<typeof parse>>['children'];
}

/** The icons of one set and variant: thousands, of which an app shows a few. */
class IconFile {
  private readonly text: string;
  private readonly places: Map<string, number>;
  private readonly drawings = new Map<string, Drawing | undefined>();

  constructor(text: string) {
    this.text = text;
    this.places = icon_places(text);
  }

  drawing(icon: string): Drawing | undefined {
    if (!this.drawings.has(icon)) {
      const symbol = findIcon(this.text, icon, this.places);
      this.drawings.set(icon, symbol === undefined ? undefined : read(symbol));
    }
    return this.drawings.get(icon);
  }
}

/**
 * The content itself: a reference by name would find, in a browser, the first icon on the page that
 * has the name, whatever its set.
 */
function read(symbol: string): Drawing | undefined {
  try {
    const drawn = parse(symbol);
    if (!drawn) return undefined;
    return { viewBox: String(drawn.props.viewBox ?? '0 0 32 32'), content: drawn.children };
  } catch (failure) {
    log(failure);
    return undefined;
  }
}

/** By their paths on the app's server. */
const files = new Map<string, IconFile>();
const loading = new Set<string>();
const listeners = new Set<() => void>();

const listen = (listener: () => void) => {
  listeners.add(listener);
  return () => listeners.delete(listener);
};

/** One that could not be had is tried again with the next icon that appears, for all that wait. */
async function load(path: string): Promise<void> {
  if (files.has(path) || loading.has(path)) return;
  loading.add(path);
  try {
    files.set(path, new IconFile(await downloadAsset(path)));
    for (const listener of listeners) listener();
  } catch (failure) {
    error(failure as KestroError);
  } finally {
    loading.delete(path);
  }
}

/** Nothing while the file is on its way, and when it has no such icon. */
export function useDrawing(path: string, icon: string): Drawing | undefined {
  const file = useSyncExternalStore(listen, () => files.get(path));
  useEffect(() => {
    void load(path);
  }, [path]);
  return file?.drawing(icon);
}
