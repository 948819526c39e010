import { useMemo } from 'react';
import { record_of } from '@/core/core_elements/shared/inputs/record';
import type { ElementInstance } from '@/core/element_instance';

/** Before its value is read: a field that is drawn anew has shown nothing, whatever its input did before. */
export function useNewField(instance: ElementInstance): void {
  useMemo(() => {
    record_of(instance).shown = undefined;
  }, [instance]);
}
