import { or_throw } from '@/lib';
import { OwnerError } from '@/u/shared/errors';

/** Refuses a view that was deleted, before its user leaves the one that he sees. */
export function view_must_exist(view_id: string): void {
  if (or_throw().app().page(view_id)?.exists()) return;
  const display = 'A view can not be opened, because it was deleted';
  throw new OwnerError(display, { display, view_id });
}
