import type { ElementInstance } from '@/core/element_instance';
import { ComponentStyle } from './properties';

/** In pixels, with a value of CSS. */
interface Position {
  X: number;
  Y: number;
  position: string;
}

/** From now on whoever sends the message "position_element" places the element. */
export function acceptPosition(instance: ElementInstance): void {
  if (!instance.run_mode()) return;
  instance.on_message('position_element', ({ X, Y, position }: Position) =>
    instance.state('manual_position', { top: `${Y}px`, left: `${X}px`, position }),
  );
}

/** Stands after the styles by which the element has its own place. */
export const manual_position = new ComponentStyle(
  (instance) => instance.state('manual_position') ?? {},
  { alwaysDynamic: true, noWaitVisible: true },
);
