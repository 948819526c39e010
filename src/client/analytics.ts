type Operation = (...args: unknown[]) => unknown;

declare global {
  /** Placed by the platform's own web pages. */
  var vantor_analytics: Record<string, Operation> | undefined;
}

/** Hands the call to the page's analytics; without them it answers at once. */
const forward =
  <T>(name: string, otherwise: T) =>
  (...args: unknown[]): T => {
    const host = globalThis.vantor_analytics;
    return host ? (host[name]?.(...args) as T) : otherwise;
  };

export const track = forward('track', undefined);
export const track_count = forward('track_count', undefined);
export const track_for_alternate_user = forward('track_for_alternate_user', undefined);
export const track_with_marketing_metadata = forward('track_with_marketing_metadata', undefined);
export const track_count_with_marketing_metadata = forward(
  'track_count_with_marketing_metadata',
  undefined,
);
export const track_with_user_badges = forward('track_with_user_badges', undefined);
export const page = forward('page', undefined);
export const init_segment = forward('init_segment', undefined);
export const reset = forward('reset', undefined);

/** Marketing campaigns that brought the visitor here. */
export const manage_utm_data = forward('manage_utm_data', undefined);
export const retrieve_utm_from_header = forward<unknown[]>('retrieve_utm_from_header', []);
export const format_campaign_data = forward<object>('format_campaign_data', {});
/** The text of a request header; empty when there is nothing to tell. */
export const package_utm_data = forward('package_utm_data', '');
