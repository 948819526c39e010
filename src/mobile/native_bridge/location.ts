import {
  type GeographicAddress,
  geographic_distance,
  type Position,
  with_known_address,
} from '@/geolocation/k_location';
import { or_throw } from '@/lib';
import { log, owner_error } from '@/logger';
import { getItem, note } from '@/mobile/local_storage';
import { alert } from '@/platform/alert';
import { openSettings } from '@/platform/links';
import * as device from '@/platform/position';
import { Box } from '@/u/shared/async/autorun';
import { ensure_ready, type Key, MakeKey } from '@/u/shared/async/k_async';
import { ensure_kestro_error } from '@/u/shared/errors';

type Permission = Awaited<ReturnType<typeof device.getForegroundPermissionsAsync>>;
type DevicePosition = Awaited<ReturnType<typeof device.getCurrentPositionAsync>>;

/** Smaller moves, in kilometres, are noise: they don't run readers again. */
const SMALLEST_MOVE_KM = 0.01;
/** Whether the system may show its own dialog again, as it said after the last request. */
const CAN_ASK_AGAIN = 'can_ask_again_location';

/** Null until it is known. */
const permission_box = Box<boolean | null>(null);
const position_box = Box<Position | null>(null);
let permission_key: Key | undefined;
let position_key: Key | undefined;
let is_watching = false;

const may_share = ({ granted, ios }: Permission) =>
  granted || ios?.scope === 'whenInUse' || ios?.scope === 'always';

/**
 * Asks the user. After a final refusal the system shows no dialog any more, and the user can be
 * pointed to the settings instead.
 */
export async function requestLocationPermissions(show_settings_alert = false): Promise<boolean> {
  const permission = await device.requestForegroundPermissionsAsync();
  const is_shared = may_share(permission);
  const was_final = getItem(CAN_ASK_AGAIN) === 'false';
  note(CAN_ASK_AGAIN, String(permission.canAskAgain));
  if (!is_shared && was_final && show_settings_alert) {
    point_to_settings();
    return false;
  }
  permission_box(is_shared);
  if (is_shared) watch_position();
  return is_shared;
}

function point_to_settings(): void {
  const text = (part: string) => or_throw().get_text('MOBILE', `LOCATION_${part}`);
  alert(text('HEADER'), text('BODY'), [
    { text: text('CANCEL'), style: 'cancel' },
    { text: text('ACK'), onPress: () => openSettings().catch(log) },
  ]);
}

export async function getLocationWithPermission(ask: boolean): Promise<DevicePosition | null> {
  const { status } = await device.getForegroundPermissionsAsync();
  if (status !== 'granted' && !(ask && (await requestLocationPermissions(true)))) return null;
  return device.getCurrentPositionAsync();
}

/** For reactive readers: the address of the last known position when it was looked up, else its place. */
export function getCurrentLocationIfPermitted(): GeographicAddress | null {
  position_key ??= first_position();
  ensure_ready(position_key);
  const position = position_box();
  return position && with_known_address(position);
}

/** For reactive readers. */
export function getForegroundLocationPermissions(): boolean | null {
  permission_key ??= first_permission();
  ensure_ready(permission_key);
  return permission_box();
}

/** Gives a key that turns when the first position is known, or known to be missing. */
function first_position(): Key {
  const key = MakeKey(Number.POSITIVE_INFINITY, 'waiting_for_mobile_current_location_watcher');
  getLocationWithPermission(false)
    .then((found) => {
      if (found) move_to(found);
      key.turn();
      if (found) watch_position();
    })
    .catch((failure) => {
      owner_error(ensure_kestro_error(failure).message);
      key.turn();
      watch_position();
    });
  return key;
}

function first_permission(): Key {
  const key = MakeKey(Number.POSITIVE_INFINITY, 'waiting_for_permissions_watcher');
  device
    .getForegroundPermissionsAsync()
    .then((permission) => permission_box(may_share(permission)))
    .catch(log)
    .finally(() => key.turn());
  return key;
}

/** Follows the device, with one subscription. After one that failed, the next grant starts another. */
function watch_position(): void {
  if (is_watching) return;
  is_watching = true;
  const end = (failure: unknown) => {
    is_watching = false;
    log(failure);
  };
  device.watchPositionAsync({}, move_to, end).catch(end);
}

function move_to({ coords }: DevicePosition): void {
  const known = position_box();
  const next = { lat: coords.latitude, lng: coords.longitude };
  if (!known || geographic_distance(known, next, 'kms') > SMALLEST_MOVE_KM) position_box(next);
}
