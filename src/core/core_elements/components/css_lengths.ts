import type { StyleValue } from './css_text';

export const less = (length: string, offset: number): string => `calc(${length} - ${offset}px)`;

/** No more than the room, and than a limit of its own; browsers without `min` heed the latter. */
export const limited = (room: string, limit: string | undefined): StyleValue =>
  limit ? [`min(${limit}, ${room})`, limit] : room;
