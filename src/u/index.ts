/**
 * The shared helpers under one flat set of names, for callers outside `u/`, `logger`, `lib/` and
 * `constants/`. No two groups may share a name: the compiler refuses it.
 */
export { safe_require as require } from '@/shared/safe_require';
export * from './client/buffer';
export * from './client/device';
export * from './client/dom';
export * from './client/page_loaded';
export * from './client/vimeo';
export * from './client_storage';
export * from './shared/all_page_errors';
export * from './shared/arrays';
export * from './shared/async/autorun';
export * from './shared/async/autorun_cache';
export * from './shared/async/dependency';
export * from './shared/async/fiber_notifier';
export * from './shared/async/k_async';
export * from './shared/colors';
export * from './shared/dates';
export * from './shared/digest';
export * from './shared/domain_components';
export * from './shared/errors';
export * as errors from './shared/errors';
export * from './shared/ids';
export * from './shared/incremental';
export * from './shared/k_object';
export * from './shared/k_string';
export * from './shared/numbers';
export * from './shared/run_environment';
export * from './shared/search_next_incremental_number';
