/** The first part of a topic; what follows it names what the news are about. */
export const NotificationTopic = 'id-update-';
export const SearchNotificationTopic = 'search-update';
export const LastChangeTopic = 'last-change-';
export const BreakingRevisionTopic = 'breaking_revision';
export const EditorUidTopic = 'editor-uid-';
export const AppUsageTopic = 'usage-update-';
export const BranchesListTopic = 'branches-list-';
export const AppSettingTopic = 'app-setting-';
