import { BottomSheetModalProvider } from '@gorhom/bottom-sheet';
import { PortalProvider } from '@gorhom/portal';
import {
  createContext,
  Fragment,
  type ReactNode,
  use,
  useEffect,
  useId,
  useState,
  useSyncExternalStore,
} from 'react';

/** The sheets that have been opened, by the ids of their places. */
class Layer {
  private sheets: ReadonlyMap<string, ReactNode> = new Map();
  private readonly listeners = new Set<() => void>();

  readonly get = () => this.sheets;
  readonly listen = (listener: () => void) => {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  };

  draw(id: string, sheet: ReactNode): void {
    this.change((sheets) => sheets.set(id, sheet));
  }
  drop(id: string): void {
    if (this.sheets.has(id)) this.change((sheets) => sheets.delete(id));
  }
  private change(make: (sheets: Map<string, ReactNode>) => void): void {
    const sheets = new Map(this.sheets);
    make(sheets);
    this.sheets = sheets;
    for (const listener of this.listeners) listener();
  }
}

const LayerContext = createContext(new Layer());

/**
 * Views, and over them the sheets that they open. The library for sheets runs when the first one does:
 * no first view waits for it.
 */
export function SheetLayer({ children }: { children: ReactNode }) {
  const [layer] = useState(() => new Layer());
  return (
    <LayerContext value={layer}>
      <PortalProvider>{children}</PortalProvider>
      <Sheets layer={layer} />
    </LayerContext>
  );
}

function Sheets({ layer }: { layer: Layer }) {
  const sheets = useSyncExternalStore(layer.listen, layer.get);
  if (!sheets.size) return null;
  return (
    <BottomSheetModalProvider>
      {Array.from(sheets, ([id, sheet]) => (
        <Fragment key={id}>{sheet}</Fragment>
      ))}
    </BottomSheetModalProvider>
  );
}

/** Draws the sheet in the layer for as long as the calling component is there. */
export function useSheetLayer(sheet: ReactNode): void {
  const layer = use(LayerContext);
  const id = useId();
  useEffect(() => {
    if (sheet) layer.draw(id, sheet);
  }, [layer, id, sheet]);
  useEffect(() => () => layer.drop(id), [layer, id]);
}
