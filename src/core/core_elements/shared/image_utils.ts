import client_config from '@/client_config';
import { is_file_cdn_url } from '@/shared/file_cdn';

/** True for an image that is drawn as it stands: only the app's uploaded files are processed. */
export function skip_image_processing(url: string): boolean {
  if (!client_config.image_optimization_service) return true;
  if (url.includes('ignore_imgix') || url.includes('.svg')) return true;
  return !client_config.always_proxy_user_files && !is_file_cdn_url(url);
}
