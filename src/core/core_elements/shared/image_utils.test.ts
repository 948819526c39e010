import { beforeAll, expect, test, vi } from 'vitest';
import client_config from '@/client_config';
import { set_global_lib } from '@/lib';
import { register_logger } from '@/logger';
import { get_file_cdn_url } from '@/shared/file_cdn';
import { lib_of } from '../../../../test/lib';
import { get_reduced_file_url } from './image_processing';
import { optimize_image } from './image_utils';

const log = vi.fn();
register_logger({ log });
beforeAll(() =>
  set_global_lib(
    lib_of({
      appname: () => 'shop',
      is_edit_mode: () => false,
      location: { protocol: () => 'http:' },
    }),
  ),
);

/**
 * Built from the same app name that the library above answers.
 */
const host = get_file_cdn_url('shop');
const stored = `//${client_config.user_file_url}f1/photo.png`;
const resized = (options: string, file = 'f1/photo.png') =>
  `http://${host}cdn-cgi/image/${options}/${file}`;
/**
 * The source is encoded whole, so its slashes and colon stay within one path segment.
 */
const processed = (file: string, query: string) =>
  `http://${client_config.image_optimization_service}/${encodeURIComponent(`http://${host}${file}`)}?${query}`;

// Sizes are rounded up first: 320 with a tenth is 352, which gives 384, and the height follows as
// 240 * 384 / 320 = 288. The dpr that is no number is dropped, so it cannot add options or path
// steps.
test.each([
  [[stored], resized('w=,h=,f=auto,dpr=1,fit=contain')],
  [[stored, 30], resized('w=48,h=,f=auto,dpr=1,fit=contain')],
  [[stored, 0, 240], resized('w=,h=384,f=auto,dpr=1,fit=contain')],
  [[stored, 320, 240], resized('w=384,h=288,f=auto,dpr=1,fit=contain')],
  [[stored, 320, 240, { fit: 'crop' }], resized('w=384,h=288,f=auto,dpr=1,fit=cover')],
  [[`https:${stored}`], resized('w=,h=,f=auto,dpr=1,fit=contain').replace('http:', 'https:')],
  [[`${stored}?q=75&dpr=1,w=9/../x`], resized('w=,h=,f=auto,fit=contain,q=75')],
  [
    [stored.replace('png', 'PDF'), 320, 240],
    processed('f1/photo.PDF', 'w=384&h=288&auto=compress&dpr=1&fit=max'),
  ],
  [[`${stored}?blur=100`], processed('f1/photo.png', 'w=&h=&auto=compress&dpr=1&blur=100&fit=max')],
  [[`${stored}?ignore_imgix`], `http://${host}f1/photo.png?ignore_imgix`],
  [[`//${client_config.user_file_cdn}f1/a.svg`], `http://${host}f1/a.svg`],
  [[stored.replace('png', 'MOV'), 320], `//${host}f1/photo.MOV`],
  [['http://other.example/a.png', 9], 'http://other.example/a.png'],
  [['https://other.example/a.png'], 'https://other.example/a.png'],
  [
    ['other.example/a.png', 9, 9, { force: true }],
    'http://other.example/cdn-cgi/image/w=12,h=12,f=auto,dpr=1,fit=contain/a.png',
  ],
  [['data:image/png;base64,AA', 9], 'data:image/png;base64,AA'],
  [[stored, 9, 9, {}, true], stored],
  [[null, 9], undefined],
] as [Parameters<typeof optimize_image>, string | undefined][])(
  '%j is drawn from %s',
  (given, address) => {
    expect(optimize_image(...given)).toBe(address);
  },
);

// The step lies between 116 and 117: with a tenth they are 127.6 and 128.7, on either side of 128.
test.each([
  [30, 48],
  [116, 128],
  [117, 192],
  [350, 512],
  [1000, 1536],
  [1920, 3072],
  ['640', 768],
  [Number.NaN, ''],
])('a width of %s asks for %s', (width, asked) => {
  const url = get_reduced_file_url('service', undefined, 'x.example/a.png', width);
  expect(url).toBe(`https://x.example/cdn-cgi/image/w=${asked},h=,f=auto,fit=contain/a.png`);
  if (asked === '')
    expect(log).toHaveBeenCalledWith('warn', 'Picture with NaN dimensions', expect.anything());
});

test.each([
  [undefined, 1],
  [0.3, 0.5],
  [2.625, 2.5],
  [12, 8],
])('a screen with the pixel ratio %s gets images for %s', (devicePixelRatio, dpr) => {
  vi.stubGlobal('window', { devicePixelRatio });
  // The commas on both sides keep dpr=1 from matching a longer number such as 1.5.
  expect(optimize_image(stored)).toContain(`,dpr=${dpr},`);
  vi.unstubAllGlobals();
});
