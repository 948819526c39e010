export * as table from '@/core/core_elements/table';
export * as halves from '@/web/elements/table';
