import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** For types that draw their content anew at another width. */
export const note_width = {
  notify_width(instance: WebElementInstance, width: number): void {
    instance.state('notify_width', width);
  },
};
