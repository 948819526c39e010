export * as glyphs from '@/core/core_elements/shared/icons_content';
