import type * as Reporter from '@sentry/react-native';
import client_config from '@/client_config';

/** Loaded only by a build that has an address for its reports: it is as large as the runtime. */
let reporter: Promise<typeof Reporter> | undefined;

export function start_crash_reports(): void {
  const dsn = client_config.crash_report_dsn;
  if (!dsn) return;
  reporter = import('@sentry/react-native').then((loaded) => {
    const integrations = [loaded.breadcrumbsIntegration({ console: false })];
    loaded.init({ dsn, enabled: true, integrations });
    return loaded;
  });
}

export function tag_crash_reports(tags: Record<string, string | undefined>): void {
  void reporter?.then(({ setTags }) => setTags(tags));
}

export function report_crash(error: unknown, extra?: Record<string, unknown>): void {
  void reporter?.then(({ captureException }) => captureException(error, extra && { extra }));
}
