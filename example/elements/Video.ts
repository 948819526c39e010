/*
 * Builds the web page with one video, kept at 16 to 9.
 */
import { page } from './view.ts';

const size = { use_aspect_ratio: true, aspect_ratio_width: 16, aspect_ratio_height: 9 };

export const Video_page = page('Video', {
  film: { type: 'Video', properties: { ...size, video_id: 'M7lc1UVf-VE' } },
});
