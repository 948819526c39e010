import { useLayoutEffect, useMemo } from 'react';
import { record_of } from '@/core/core_elements/shared/inputs/record';
import type { ElementInstance } from '@/core/element_instance';

/** Before the input's value is read: what it has shown goes with its field, and a new one has shown nothing. */
export function useNewField(instance: ElementInstance): void {
  const forget = () => {
    record_of(instance).shown = undefined;
  };
  useMemo(forget, [instance]);
  useLayoutEffect(() => forget, [instance]);
}
