/*
 * Hands out the bridge to the device, so that actions needing it don't check for it themselves.
 */
import { or_throw } from '@/lib';
import { OwnerError } from '@/u/shared/errors';

/** What only a phone can do. */
export function phone(): NonNullable<ReturnType<typeof or_throw>['native_bridge']> {
  const { native_bridge } = or_throw();
  if (!native_bridge) throw new OwnerError('Action only supported on mobile views');
  return native_bridge;
}
