import type { GenericElement } from '@/lang/elements/GenericElement';

export const APP_BAR_HEIGHT = 48;

export const getAppBar = (view: GenericElement): GenericElement | undefined =>
  view
    .elements()
    .to_array()
    .find((element) => element.type() === 'AppBar');
