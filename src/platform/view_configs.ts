import base from 'react-native/Libraries/NativeComponent/PlatformBaseViewConfig';

type Table = Record<string, unknown>;

interface Kind {
  uiViewClassName: string;
  bubblingEventTypes?: Table;
  directEventTypes?: Table;
  validAttributes?: Table;
}

let are_events_told = false;

/**
 * Bundled in place of the platform's own module. That one copies the two hundred attributes and events
 * that all views have for each kind of view, and the first view is made of twenty kinds. Attributes are
 * asked by name alone, so here the common ones stand behind those of the kind. Of events the platform
 * keeps one table for all kinds.
 */
export function createViewConfig(kind: Kind) {
  const { uiViewClassName, bubblingEventTypes, directEventTypes, validAttributes } = kind;
  const common = are_events_told ? undefined : base;
  are_events_told = true;
  return {
    uiViewClassName,
    Commands: {},
    bubblingEventTypes: { ...common?.bubblingEventTypes, ...bubblingEventTypes },
    directEventTypes: { ...common?.directEventTypes, ...directEventTypes },
    validAttributes: Object.assign(Object.create(base.validAttributes), validAttributes),
  };
}
