import { useEffect, useState } from 'react';
import type { NativeComponent } from '../nativeComponentRegistry';
import { usePlace } from '../scopes/place';
import { useSheetLayer } from '../sheet_layer';
import { SheetElement } from './Sheet';

/** Where a sheet stands among the other elements. It is drawn, over them all, once it is opened. */
export const SheetPlace: NativeComponent = ({ instance, children }) => {
  const [was_opened, open] = useState(!!instance.show_on_mount);
  useEffect(() => {
    if (was_opened) return undefined;
    if (instance.show_on_mount) open(true);
    const show = instance.on_message('show_sheet', () => open(true));
    return () => instance.off_message('show_sheet', show);
  }, [instance, was_opened]);
  const from_place = usePlace();
  useSheetLayer(
    was_opened && from_place(<SheetElement instance={instance}>{children}</SheetElement>),
  );
  return null;
};
