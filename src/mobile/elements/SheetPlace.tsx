import { useEffect, useState } from 'react';
import { set_cover } from '@/core/element_instance/cover';
import type { NativeComponent } from '../nativeComponentRegistry';
import { usePlace } from '../scopes/place';
import { useSheetLayer } from '../sheet_layer';
import { SheetElement } from './Sheet';

/** An open sheet stays in sight when another view opens below it. */
const is_covered = () => false;

/** Where a sheet stands among the other elements. It is drawn, over them all, once it is opened. */
export const SheetPlace: NativeComponent = ({ instance, children }) => {
  const [was_opened, open] = useState(!!instance.show_on_mount);
  useEffect(() => {
    if (was_opened) return undefined;
    if (instance.show_on_mount) open(true);
    const show = instance.on_message('show_sheet', () => open(true));
    return () => instance.off_message('show_sheet', show);
  }, [instance, was_opened]);
  useEffect(() => set_cover(instance, is_covered), [instance]);
  const from_place = usePlace();
  useSheetLayer(
    was_opened && from_place(<SheetElement instance={instance}>{children}</SheetElement>),
  );
  return null;
};
/** Whoever reads ahead has the library for sheets run before the first one opens. */
Object.defineProperty(SheetPlace, 'looks', { get: () => SheetElement.looks });
