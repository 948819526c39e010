/*
 * Finds the preset for a device name; a missing or unknown name gives the default device.
 */
import { DEFAULT_MOBILE_DEVICE, type DevicePreset, MOBILE_DEVICES } from '@/constants/mobile';

export const toDeviceName = (name = DEFAULT_MOBILE_DEVICE): string =>
  Object.hasOwn(MOBILE_DEVICES, name) ? name : DEFAULT_MOBILE_DEVICE;

export const getDefaultDevice = (name?: string): DevicePreset =>
  MOBILE_DEVICES[toDeviceName(name)] as DevicePreset;
