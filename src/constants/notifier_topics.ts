/** The first part of a topic; what follows it names what the news are about. */
export const NotificationTopic = 'id-update-';
export const SearchNotificationTopic = 'search-update';
/** What a user may see has changed, though the things themselves are as they were. */
export const RightsTopic = 'rights-update';
export const LastChangeTopic = 'last-change-';
export const BreakingRevisionTopic = 'breaking_revision';
export const EditorUidTopic = 'editor-uid-';
export const AppUsageTopic = 'usage-update-';
export const BranchesListTopic = 'branches-list-';
export const AppSettingTopic = 'app-setting-';
