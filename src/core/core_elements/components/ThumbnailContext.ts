import { type Component, createContext } from 'solid-js';

// biome-ignore lint/suspicious/noExplicitAny: the component that asks for one knows its properties.
type Supplied = Component<any>;

/** What previews of elements draw in place of what only a running app can show. */
interface ThumbnailContextValue {
  repeatingGroupImplementation?: Supplied;
  editRepeatingTable?: Supplied;
  webViewPreviewComponent?: Supplied;
}

/** Whoever draws in the editor's canvas asks that first. */
export const ThumbnailContext = createContext<ThumbnailContextValue>();
