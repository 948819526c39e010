import { editor_images } from './editor_images';

/** A device on which the editor previews mobile views. Sizes are in pixels. */
export interface DevicePreset {
  os: 'ios' | 'android';
  platform: 'apple' | 'google' | 'samsung';
  name: string;
  width: number;
  min_height: number;
  border_radius: number;
  skin_info: SkinInfo;
}

/** Places the picture of the device around the preview. */
interface SkinInfo {
  src: string;
  /** Of the picture, relative to the preview. */
  height: string;
  transform: string;
  status_bar_padding?: string;
  /** By how much the preview is scaled down. */
  device_scaling_reduction?: number;
  preview_y_offset?: string;
  no_rounding?: boolean;
}

type Size = [width: number, min_height: number, border_radius: number];

const of =
  (os: DevicePreset['os'], platform: DevicePreset['platform']) =>
  (name: string, [width, min_height, border_radius]: Size, skin_info: SkinInfo): DevicePreset => ({
    os,
    platform,
    name,
    width,
    min_height,
    border_radius,
    skin_info,
  });
const apple = of('ios', 'apple');
const google = of('android', 'google');
const samsung = of('android', 'samsung');

const centered = 'translate(-50%, -50%)';

export const DEFAULT_MOBILE_DEVICE = 'iphone_14_15_pro';
export const MOBILE_DEVICES: Record<string, DevicePreset> = {
  iphone_14_15_pro_max: apple('iPhone 14/15 Pro Max', [390, 844, 12], {
    src: editor_images.DEVICE_SKIN_IPHONE_14_15_PRO_MAX,
    height: '104%',
    transform: centered,
  }),
  iphone_14_15_pro: apple('iPhone 14/15 Pro', [393, 852, 24], {
    src: editor_images.DEVICE_SKIN_IPHONE_14_15_PRO,
    height: '104%',
    transform: centered,
  }),
  iphone_13_14: apple('iPhone 13/14', [390, 844, 24], {
    src: editor_images.DEVICE_SKIN_IPHONE_13_14,
    height: '104%',
    transform: centered,
  }),
  iphone_x_13_mini: apple('iPhone X/13 Mini', [375, 812, 24], {
    src: editor_images.DEVICE_SKIN_IPHONE_X_13_MINI,
    height: '105%',
    transform: centered,
    status_bar_padding: '14px 26px 0px 26px',
  }),
  iphone_8: apple('iPhone 8', [375, 667, 0], {
    src: editor_images.DEVICE_SKIN_IPHONE_8,
    height: '131%',
    transform: centered,
    device_scaling_reduction: 200,
    preview_y_offset: '6rem',
    no_rounding: true,
  }),
  iphone_se: apple('iPhone SE', [320, 568, 0], {
    src: editor_images.DEVICE_SKIN_IPHONE_SE,
    height: '133%',
    transform: centered,
    device_scaling_reduction: 190,
    preview_y_offset: '5.5rem',
    no_rounding: true,
  }),
  pixel_7_8_pro: google('Pixel 7/8 Pro', [412, 915, 30], {
    src: editor_images.DEVICE_SKIN_PIXEL_8_PRO,
    height: '103%',
    transform: `${centered} scaleX(0.98)`,
  }),
  pixel_6_pro: google('Pixel 6 Pro', [412, 892, 20], {
    src: editor_images.DEVICE_SKIN_PIXEL_6_PRO,
    height: '103%',
    transform: `${centered} scaleX(0.98)`,
    no_rounding: true,
  }),
  pixel_5: google('Pixel 5', [393, 851, 20], {
    src: editor_images.DEVICE_SKIN_PIXEL_5,
    height: '104%',
    transform: centered,
    status_bar_padding: '10px 20px 0px 48px',
  }),
  galaxy_s21_plus: samsung('Galaxy S21 Plus', [384, 854, 20], {
    src: editor_images.DEVICE_SKIN_GALAXY_21_PLUS,
    height: '102%',
    transform: centered,
  }),
  galaxy_s21: samsung('Galaxy S21', [360, 800, 20], {
    src: editor_images.DEVICE_SKIN_GALAXY_21,
    height: '101.6%',
    transform: centered,
  }),
};
