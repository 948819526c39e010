export * as app_bar from '@/core/core_elements/app_bar';
export * as lists from '@/core/core_elements/lists';
export * as sheet from '@/core/core_elements/sheet';
export * as short_lists from '@/core/core_elements/short_lists';
export * as swipe_action from '@/core/core_elements/swipe_action';
export * as tab_bar from '@/core/core_elements/tab_bar';
export * as web_view from '@/core/core_elements/web_view';
export * as halves from '@/web/elements/phone_previews';
