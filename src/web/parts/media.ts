export * as google_map from '@/core/core_elements/google_map';
export * as video from '@/core/core_elements/video';
export * as map_half from '@/web/elements/google_map';
export * as video_half from '@/web/elements/video';
