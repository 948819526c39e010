/*
 * What the editor, the platform's site and some elements report to product analytics. The texts are what is
 * recorded, so none is ever changed.
 */

// Editing activity and engagement
export const ACTUALLY_BUILDING = 'actually building';
export const ACTUALLY_BUILDING_2 = 'actually building 2';
export const ACTUALLY_BUILDING_10 = 'actually building 10';
export const ACTUALLY_BUILDING_20 = 'actually building 20';
export const APP_EDITED = 'App Edited';
export const USER_EDITED_APP = 'User Edited App';
export const NEW_APPLICATION = 'New application';
export const DAY_0_INTENT = 'Day 0 Intent';
export const FOUR_APP_EDITS = '4 App Edits';
export const EDITOR_VISIT = 'editor visit';
export const DAILY_EDITOR_VISIT = 'daily editor visit';
export const PREVIEW_VIEWED = 'Preview Viewed';
export const WEEK_1_RETAINED = 'Week 1 Retained';

// First-time milestones
export const FIRST_DATA_TYPE_CREATED = 'First Data Type Created';
export const FIRST_DEPLOY_TO_LIVE = 'First Deploy To Live';
export const FIRST_DYNAMIC_EXPRESSION_CREATED = 'First Dynamic Expression Created';
export const FIRST_PAGE_ADDED = 'First Page Added';
export const FIRST_PLUGIN_ADDED = 'First Plugin Added';
export const FIRST_PREVIEW_VIEWED = 'First Preview Viewed';
export const FIRST_REUSABLE_COMPONENT_CREATED = 'First Reusable Component Created';
export const FIRST_STYLES_UPDATED = 'First Styles Updated';
export const FIRST_TIME_REPEATING_GROUP_DATA_SET = 'First Time Repeating Group Data Set';
export const FIRST_WORKFLOW_ACTION_CREATED = 'First Workflow Action Created';
export const FIRST_DATA_TAB_VISIT = 'First Data Tab Visit';
export const FIRST_LOGS_TAB_VISIT = 'First Logs Tab Visit';
export const FIRST_PLUGINS_TAB_VISIT = 'First Plugins Tab Visit';
export const FIRST_SETTINGS_TAB_VISIT = 'First Settings Tab Visit';
export const FIRST_WORKFLOW_TAB_VISIT = 'First Workflow Tab Visit';

// Editor navigation and the app interface manager
export const MAKE_NEW_INDEX = 'Make New Index';
export const TOOLBAR_CLICKED = 'Toolbar Clicked';
export const SUBTAB_CLICKED = 'Editor Navigated Subtab';
export const APP_INTERFACE_MANAGER_ADD_NEW_INTERFACE_CLICKED =
  'App Interface Manager Add New Interface Clicked';
export const APP_INTERFACE_MANAGER_INTERFACE_ADDED_TO_FOLDER =
  'App Interface Manager Interface Added To Folder';
export const APP_INTERFACE_MANAGER_DELETED_INTERFACE = 'App Interface Manager Deleted Interface';
export const APP_INTERFACE_MANAGER_NEW_FOLDER_CREATED = 'App Interface Manager New Folder Created';
export const APP_INTERFACE_MANAGER_ADD_NEW_DROPDOWN_OPENED =
  'App Interface Manager Add New Dropdown Opened';
export const APP_INTERFACE_MANAGER_CONTEXT_MENU_CLICKED =
  'App Interface Manager Context Menu Clicked';
export const APP_INTERFACE_MANAGER_CONTEXT_MENU_OPTION_CLICKED =
  'App Interface Manager Context Menu Option Clicked';
export const APP_SWITCHER_OPENED = 'Opened App Switcher';
export const APP_SWITCHER_SWITCHED = 'Switched App';
export const LOGS_TAB_CLICKED = 'Viewed logs';
export const VIEWED_DATA_TAB = 'Viewed Data Tab';
export const STYLES_VARIABLES_TAB_CLICKED = 'Styles Variables Tab Clicked';
export const VIEWED_APP_SETTINGS = 'Viewed App Settings';
export const VIEWED_APP_STORAGE = 'Viewed App Storage';

// Elements tree
export const ELEMENT_IN_ELEMENTS_TREE_SELECTED = 'Element in elements tree selected';
export const SHOW_HIDDEN_ON_PAGE_LOAD_ELEMENTS_ICON_CLICKED =
  'Show hidden on page load / show all icon in elements tree clicked';
export const COLLAPSE_EXPAND_ALL_ICON_CLICKED = 'Collapse/expand all icon in elements tree clicked';
export const SHOW_HIDE_ON_CANVAS_ICON_CLICKED =
  'hide/show on canvas icon on element in tree clicked';
export const LOCK_UNLOCK_ICON_CLICKED = 'lock/unlock icon on element in tree clicked';
export const EXPAND_COLLAPSE_ELEMENT_GROUP_ICON_CLICKED =
  'Element group expanded or collapsed (caret is clicked)';
export const EXPAND_COLLAPSE_SECTION_ICON_CLICKED =
  'Section expanded or collapsed (caret is clicked)';

// Design: elements, properties, components, reusable elements, views
export const CREATED_NEW_ELEMENT = 'Created New Element';
export const ELEMENT_REMOVED = 'Element Removed';
export const ELEMENT_EDITED = 'Element Edited';
export const PAGE_STATE_TOGGLED = 'Page State Toggled';
export const COMPONENT_LIBRARY_ONBOARDING_VIEWED = 'Component Onboarding Hoverable Viewed';
export const ELEMENT_TEMPLATE_USED = 'Element template added to editor canvas';
export const DETACH_REUSABLE_CLICKED = 'Detach reusable clicked';
export const MASONRY_GRID_SETTING_CLICKED = 'Masonry Grid Setting Clicked';
export const COMPONENT_CREATED = 'Component Added to Page';
export const COMPONENT_LIBRARY_MENU_CLICKED = 'Component Library Menu Clicked';
export const COMPONENT_LIBRARY_CLOSED = 'Component Library Closed';
export const COMPONENT_LIBRARY_PLUGINS_INSTALLED = 'Component Library Plugins Installed';
export const COMPONENT_LIBRARY_INTERACTION = 'Component Library Interaction';
export const COLOR_PICKER_VALUE_SET = 'Color Picker Value Set';
export const ELEMENT_STYLE_EDITED = 'Element Style Edited';
export const DYNAMIC_EXPRESSION_EDITED = 'Dynamic expression edited';
export const DYNAMIC_EXPRESSION_EDITED_V1 = 'Dynamic expression edited (V1)';
export const HTML_UPLOAD_EVENT = 'HTML file upload';
export const REUSABLE_PROPERTY_CREATED = 'Reusable element property added';
export const REUSABLE_CREATED = 'Reusable element added to page';
export const REUSABLE_ENGAGEMENT = 'Reusable element engagement';
export const VIEW_CREATED = 'View created';
export const PROPERTY_EDITED = 'Property Edited';
export const CONDITIONAL_ADDED = 'Conditional Added';
export const CONDITIONAL_DELETED = 'Conditional Deleted';
export const CONDITION_PROPERTY_ADDED = 'Conditional Property Added';

// Style variables
export const STYLES_VARIABLE_EDITED = 'Styles Variable Edited';
export const CREATE_VARIABLE_CLICKED = 'Create Variable Clicked';
export const STYLES_VARIABLE_CREATED = 'Styles Variable Created';
export const STYLES_VARIABLE_DELETED = 'Styles Variable Deleted';

// Data
export const STARTED_DATA_CREATION_FLOW = 'Started Data Creation Flow';
export const CREATED_NEW_DATA_FIELD = 'Created New Data Field';
export const CREATED_NEW_DATA_TYPE = 'Created New Data Type';
export const DATA_TYPE_DELETED = 'Data Type Deleted';
export const DATA_FIELD_DELETED = 'Data Field Deleted';
export const DATA_ACTION_DONE = 'Data Action Done';
export const OPTION_SET_CREATED = 'Option Set Created';
export const OPTION_SET_ATTRIBUTE_CREATED = 'Option Set Attribute Created';
export const OPTION_SET_GUIDED_SETUP_CLICKED = 'Option Set Guided Setup Clicked';
export const OPTION_SET_GUIDED_SETUP_SKIP_CLICKED = 'Option Set Guided Setup Skip Clicked';
export const DATA_EXPORTED = 'Data exported';
export const DATA_UPLOADED = 'Data uploaded';
export const INTRO_TO_DATA_TAB_INTERACTION = 'Intro to data Editor interaction';
export const INTRO_TO_DATA_TAB_VIEWED = 'Intro to data Editor Viewed';
export const GENERATE_DATA_TYPES_CLICKED = 'Generate Data Types Clicked';
export const GENERATE_DATA_TYPES_EXAMPLE_PROMPTS_CLICKED =
  'Generate Data Types Example Prompts Clicked';
export const GENERATE_DATA_TYPES_PRIVACY_RULES_TOGGLED =
  'Generate Data Types Privacy Rules Toggled';
export const GENERATE_DATA_TYPES_ENTER_CLICKED = 'Generate Data Types Enter Clicked';
export const GENERATE_DATA_TYPES_LEARN_MORE_CLICKED = 'Generate Data Types Learn More Clicked';
export const GENERATE_DATA_TYPES_TRY_AGAIN_CLICKED = 'Generate Data Types Try Again Clicked';
export const GENERATE_DATA_TYPES_VIEW_CHANGELOG_CLICKED =
  'Generate Data Types View Changelog Clicked';
export const GENERATE_DATA_TYPES_REVERT_CHANGES_CLICKED =
  'Generate Data Types Revert Changes Clicked';

// Workflows
export const ACTION_CREATED = 'Created New Action';
export const EVENT_CREATED = 'Created New Event';
export const DEFINED_NEW_RETURN_VALUE_CUSTOM_EVENT = 'New return value for a custom event added';
export const ADDED_NEW_RETURN_DATA_ACTION_CUSTOM_EVENT =
  'New return value from a custom event action added';
export const ENABLE_WORKFLOW_API_AND_BACKEND_WORKFLOWS_TOGGLED =
  'Enable Workflow API and backend workflows toggled';
export const INFINITE_RECURSION_PROTECTION_CHANGED =
  'Infinite recursion protection setting changed';
export const GO_TO_VIEW_ADDED = 'Go to view added';
export const DISPLAY_DATA_ADDED = 'Display data added';
export const WF_FOLDER_CREATED = 'Workflow Folder Created';
export const WF_FOLDER_EDITED = 'Workflow Folder Edited';
export const WF_FOLDER_DELETED = 'Workflow Folder Deleted';
export const WF_ADDED_TO_FOLDER = 'Workflow Added To Folder';

// Plugins, API connector and e-mail settings
export const VERIFY_SENDGRID_CLICKED = 'Verify SendGrid button clicked';
export const API_CONNECTOR_INITIALIZE_CALL_CLICKED = 'API Connector - Initialize Call clicked';
export const API_CONNECTOR_INITIALIZE_CALL_SUCCESS = 'API Connector - Initialize Call success';
export const API_CONNECTOR_INITIALIZE_CALL_FAILURE = 'API Connector - Initialize Call failure';
export const API_CONNECTOR_ADD_CALL_CLICKED = 'API Connector - Add Call clicked';
export const API_CONNECTOR_OPENAI_TUTORIAL_CLICKED = 'API Connector - OpenAI tutorial clicked';
export const PLUGIN_EDITOR_SUBMIT_NEW_VERSION = 'Plugin editor - Submit a New Version';
export const PLUGIN_EDITOR_SUBMIT_SUCCESS = 'Plugin editor - Submit New Version Succeeded';
export const PLUGIN_EDITOR_SUBMIT_FAILURE = 'Plugin editor - Submit New Version Failed';
export const PLUGIN_INSTALLED = 'Plugin Installed';
export const PLUGIN_UNINSTALLED = 'Plugin Uninstalled';

// Version control and changelog
export const VC_SIDEPANEL_INTERACTION = 'Version control side panel used';
export const VC_SIDEPANEL_MORE_ACTIONS_MENU_OPENED = 'Version control more actions menu clicked';
export const VC_SIDEPANEL_MORE_ACTIONS_MENU_USED = 'Version control more actions menu engagement';
export const VC_SIDEPANEL_ENGAGEMENT = 'Version control side panel engagement';
export const VC_BRANCH_CREATED = 'Version control branch created';
export const VC_BRANCH_DELETED = 'Version control branch deleted';
export const VC_BRANCH_MERGED = 'Version control merge started';
export const VC_BRANCH_MERGE_CANCELED = 'Version control merge canceled';
export const VC_BRANCH_MERGE_COMPLETED = 'Version control merge completed';
export const VC_BRANCH_NAVIGATED = 'Version control branch navigated';
export const VC_BRANCH_DEPLOYED = 'Version control branch deployed to Live';
export const VC_BRANCH_REVERTED = 'Version control branch reverted';
export const VC_SAVEPOINT_CREATED = 'Version control custom savepoint created';
export const VC_COPY_LIVE = 'Version control reset to Live';
export const VC_UPDATE_TO_REDESIGN = 'Version control update to redesign';
export const CHANGELOG_FILTER_APPLIED = 'Changelog filter applied';
export const CHANGELOG_FILTER_REMOVED = 'Changelog filter removed';
export const CHANGELOG_LOAD_MORE_ENTRIES = 'Changelog load more entries';

// Apps, collaborators and account
export const USER_APP_TRANSFERRED = 'User Transferred An App';
export const USER_APP_TRANSFER_RECEIVED = 'User Received an App';
export const COLLABORATOR_ADDED = 'User added to App as collaborator';
export const COLLABORATOR_REMOVED = 'User removed from App as collaborator';
export const EMAIL_VERIFICATION_MODAL_SHOWN = 'Email verification modal shown';
export const EMAIL_VERIFICATION_RESENT = 'Email verification resent';

// Server capacity, workload and notifications
export const SERVER_CAPACITY_USAGE_FILTER_SET = 'Server capacity usage filter set (start or end)';
export const POINT_IN_PERCENTAGE_OF_DESIGNATED_TIME_CLICKED =
  'Point in percentage of designated time clicked';
export const POINT_IN_AVERAGE_CPU_USAGE_CLICKED = 'Point in Average CPU usage clicked';
export const CAPACITY_USAGE_ANALYTICS_CLOSED = 'Capacity Usage Analytics - Closed';
export const SERVER_CAPACITY_USAGE_DETAILS_PIE_CHART_CLICKED =
  'Server capacity usage details - pie chart clicked';
export const WORKLOAD_EDUCATION_INTERACTION = 'Workload education - link clicked';
export const WORKLOAD_PIE_CHART_CLICKED = 'Workload Pie Chart clicked';
export const WORKLOAD_BAR_CHART_CLICKED = 'Workload Bar chart clicked';
export const WORKLOAD_SPIKE_NOTIFICATION_EMAIL_TRIGGERED =
  'Workload Spike notification email triggered';
export const WORKLOAD_SPIKE_NOTIFICATION_CLICKED_IN_EDITOR =
  'Workload Spike notification clicked in editor';
export const CUSTOM_WORKLOAD_ALERT_EMAIL_TRIGGERED = 'Custom workload alert email triggered';
export const CREATE_NOTIFICATION_BUTTON_CLICKED = 'Create Notification Button Clicked';
export const WORKLOAD_NOTIFICATION_MODAL_VIEWED = 'Workload Notification Modal Viewed';
export const WORKLOAD_NOTIFICATION_MODAL_CLICKED = 'Workload Notification Modal Clicked';
export const NOTIFICATION_TOGGLE_CLICKED = 'Notification Toggle Clicked';
export const DELETE_NOTIFICATION_CLICKED = 'Delete Notification Clicked';

// Help, guides and onboarding
export const HELP_ITEM_CLICKED = 'Help Item Clicked';
export const HELP_OPENED = 'Help Opened';
export const HELP_VIDEO_OPENED = 'Help Video Opened';
export const HELP_VIDEO_CLOSED = 'Help Video Closed';
export const HELP_VIDEO_PLAYED = 'Help Video Played';
export const HELP_VIDEO_ENDED = 'Help Video Ended';
export const RESOURCE_DISMISSED = 'resource dismissed';
export const RESOURCE_OPENED = 'resource opened';
export const BUILD_GUIDES_IN_EDITOR_BUILD_GUIDE_CLICKED = 'Build guide clicked';
export const BUILD_GUIDES_IN_EDITOR_SIDE_PANEL_CLOSED = 'Build Guides Sidepanel Closed';
export const BUILD_GUIDES_IN_EDITOR_ENTRY_INTERACTION = 'Build Guides Entry Interaction';
export const BUILD_GUIDES_IN_EDITOR_SIDE_PANEL_VIEWED = 'Build Guides Sidepanel Viewed';
export const CHECKLIST_OPENED = 'Checklist Opened';
export const CHECKLIST_CLOSED = 'Checklist Closed';
export const CHECKLIST_TASK_CLICKED = 'Checklist Task Clicked';
export const CHECKLIST_TASK_STEP_COMPLETED = 'Checklist Task Step Completed';
export const CHECKLIST_TASK_COMPLETED = 'Checklist Task Completed';
export const CHECKLIST_TASK_ABANDONED = 'Checklist Task Abandoned';
export const GB_ENTRY_GET_STARTED_CLICKED = 'GB - Entry Get Started Clicked';
export const GB_ENTRY_NO_THANKS_CLICKED = 'GB - Entry No Thanks Clicked';
export const GB_SET_TO_COLUMN_CLICKED = 'GB - Set to Column Clicked';
export const GB_KEEP_AS_IS_COLUMN_CLICKED = 'GB - Keep as Column Clicked';
export const GB_CONTINUE_ON_INDEX_PE_CLICKED = 'GB - Continue on Index PE Clicked';
export const GB_HEADER_COMPONENT_DRAGGED = 'GB - Header Component Dragged';
export const GB_POPUP_SIGNUP_DRAGGED = 'GB - Popup Sign Up Dragged';
export const GB_SIGNUP_ON_POPUP_CLICKED = 'GB - Sign Up on Popup Clicked';
export const GB_START_EDIT_WORKFLOW_ON_SIGNUP_POPUP_CLICKED =
  'GB - Start/Edit Workflow on Sign Up Popup Clicked';
export const GB_CONTINUE_ON_WORKFLOW_TAB_INTRO_CLICKED =
  'GB - Continue on Workflow Tab Intro Clicked';
export const GB_ADD_ACTION_FOR_SIGN_USER_UP_CLICKED =
  'GB - Add an Action for Sign the User Up Clicked';
export const GB_SIGN_USER_UP_CLICKED = 'GB - "Sign the User Up" Clicked';
export const GB_CONTINUE_NAME_FIELD_CREATED_CLICKED = 'GB - Continue Name Field Created Clicked';
export const GB_DATA_FIELDS_ON_SIGNUP_COMPLETED = 'GB - Data Fields on Sign Up Completed';
export const GB_CONTINUE_HIDE_ELEMENT_ACTION_CLICKED =
  'GB - Continue Hide an Element Action Clicked';
export const GB_CONTINUE_ON_ALMOST_THERE_CLICKED = 'GB - Continue on Almost There Clicked';
export const GB_SIGNUP_ON_HEADER_CLICKED = 'GB - Sign Up on Header Clicked';
export const GB_START_EDIT_WF_ON_SIGNUP_HEADER_CLICKED =
  'GB - Start/Edit Workflow on Sign Up Header Clicked';
export const GB_ADD_ACTION_FOR_SHOW_ELEMENT_CLICKED =
  'GB - Add an Action for Show an Element Clicked';
export const GB_SHOW_ELEMENT_CLICKED = 'GB - Show an Element Clicked';
export const GB_ELEMENT_POPUP_SIGNUP_LOGIN_SELECTED = 'GB - Element Popup Sign Up/Log In Selected';
export const GB_CONTINUE_FINAL_ACTIONS_WF_CLICKED = 'GB - Continue Final Actions Workflow Clicked';
export const GB_DONE_CLICKED = 'GB - Done Clicked';
export const GB_PREVIEW_CLICKED = 'GB - Preview Clicked';
export const GB_FINISH_ON_CONGRATS_CLICKED = 'GB - Finish on Congrats Clicked';
export const GB_X_OUT_CLICKED = 'GB - X Out Clicked';
export const DWD = 'DWD';
export const DWD_DESIGN_VIDEO_POPUP_SEEN = 'DWD Design video popup seen';
export const DWD_DESIGN_VIDEO_PLAYED = 'DWD Design video played';
export const DWD_WORKFLOW_VIDEO_POPUP_SEEN = 'DWD Workflow video popup seen';
export const DWD_WORKFLOW_VIDEO_PLAYED = 'DWD Workflow video played';
export const DWD_DATA_VIDEO_POPUP_SEEN = 'DWD Data video popup seen';
export const DWD_DATA_VIDEO_PLAYED = 'DWD Data video played';
export const DWD_VISUAL_INDICATOR_SETTING_TOGGLED = 'DWD Visual Indicator Setting Toggled';

// AI features and the new-app assistant
export const APP_ASSIST_BROWSER_NEXT_CLICKED = 'App Assist - Browser Next Clicked';
export const APP_ASSIST_FONT_NEXT_CLICKED = 'App Assist - Font Next Clicked';
export const APP_ASSIST_COLOR_NEXT_CLICKED = 'App Assist - Color Next Clicked';
export const APP_ASSIST_PLUGIN_NEXT_CLICKED = 'App Assist - Plugin Next Clicked';
export const APP_ASSIST_BACK_CLICKED = 'App Assist - Back Clicked';
export const APP_ASSIST_BROWSER_EDITED = 'App Assist - Browser Edited';
export const APP_ASSIST_FAVICON_EDITED = 'App Assist - Favicon Edited';
export const APP_ASSIST_FONT_EDITED = 'App Assist - Font Edited';
export const APP_ASSIST_COLOR_EDITED = 'App Assist - Color Edited';
export const APP_ASSIST_PLUGIN_EDITED = 'App Assist - Plugin Edited';
export const APP_ASSIST_PLUGIN_CLICKED = 'App Assist - Plugin Clicked';
export const APP_ASSIST_COMPLETED_CLICKED = 'App Assist - Completed Clicked';
export const APP_ASSIST_CLOSE_CLICKED = 'App Assist - Close Assistant Clicked';
export const APP_ASSIST_COMPLETED = 'completed new app assistant';
export const AI_CHAT_PROMPT_SENT = 'AI Chat Prompt Sent';
export const AI_CHAT_COMPLETION_RECEIVED = 'AI Chat Completion Received';
export const AI_CHAT_RATING = 'AI Chat Rating';
export const PAGE_GENERATION = 'AI Page Generation';
export const NEW_PAGE_WITH_AI_CLICKED = 'Add New Page with AI Clicked';
export const AI_LANDING_PAGE_ENTRY_POINT = 'Page Generation Opened through Landing Page';
export const AI_ENTRY_POINT_VIEWED = 'AI Entry Point Viewed';
export const AI_ENTRY_POINT_DISMISSED = 'AI Entry Point Dismissed';
export const AI_ENTRY_POINT_CLICKED = 'AI Entry Point Clicked Through';
export const PAGE_GEN_TEMPLATE_SELECTED = 'Page Generation Template Selected';
export const PAGE_GEN_PROMPT_SUBMITTED = 'Page Generation Prompt Submitted';
export const APP_GEN_STUDIO_OPENED = 'Kestro Assist UI Opened';
export const APP_GEN_BLUEPRINT = 'Kestro Assist blueprint generated';
export const APP_GEN_BLUEPRINT_REFINED = 'Kestro Assist blueprint refined';
export const APP_GEN_RESTARTED = 'Kestro Assist prompt reset';
export const APP_GEN_STARTED = 'Kestro Assist app generation started';
export const APP_GEN_COMPLETED = 'Kestro Assist app generation completed';
export const APP_GEN_USER_PREVIEW = 'Kestro Assist app viewed as user';

// Video playback
export const YOUTUBE_VIDEO_ENDED = 'Youtube video ended';
export const YOUTUBE_VIDEO_PLAYING = 'Youtube video playing';
export const YOUTUBE_VIDEO_BUFFER = 'Youtube video buffering';
export const YOUTUBE_VIDEO_CUED = 'Youtube video cued';
export const YOUTUBE_VIDEO_PAUSED = 'Youtube video paused';
export const YOUTUBE_VIDEO_RATE_CHANGED = 'Youtube video playback rate changed';
export const YOUTUBE_VIDEO_QUALITY_CHANGED = 'Youtube video playback quality changed';

// Property values
export const OPTION_SET_EDITOR_CREATION_SOURCE = 'editor';
export const OPTION_SET_GUIDED_SETUP_CREATION_SOURCE = 'guided setup';

/** The controls of the editor's toolbar. */
export const TOOLBAR_ELEMENTS = {
  app_interface_manager: 'App Interface Manager',
  arrange_menu: 'Arrange Menu',
  cursor: 'Cursor Icon',
  edit: 'Edit Menu',
  element_picker: 'Element/Workflow Picker',
  feedback: 'Feedback Icon',
  grid_dropdown: 'Grid Settings Menu',
  login: 'Login Button',
  logo: 'Kestro Logo',
  main_menu: 'Main Menu',
  project_menu: 'Project Menu',
  redo: 'Redo Button',
  releases: 'Releases Icon',
  search: 'Search Icon',
  selected_element: 'Selected Element',
  selected_workflow: 'Selected Workflow',
  undo: 'Undo Button',
  user_menu: 'User Icon',
  version_dropdown: 'Version Menu',
} as const;

/** What can be added to the list of pages, views and reusable elements. */
export const APP_INTERFACE_MANAGER_ADD_NEW_TYPES = {
  aiPage: 'AI Page',
  folder: 'Folder',
  mobileReusable: 'Mobile Reusable',
  mobileView: 'Mobile View',
  webPage: 'Web Page',
  webReusable: 'Web Reusable',
} as const;

/** The context menu of that list. */
export const APP_INTERFACE_MANAGER_CONTEXT_MENU_OPTIONS = {
  addToFolder: 'Add to folder',
  delete: 'Delete',
  duplicate: 'Duplicate',
  makeNewIndex: 'Make new index',
  makeRoot: 'Make root',
  rename: 'Rename',
  makeResponsive: 'Make responsive',
} as const;

const by_name = (...names: string[]) => Object.fromEntries(names.map((name) => [name, name]));

/** The context menu of elements. */
export const CONTEXT_MENU_SEGMENT_EVENTS = by_name(
  'Copy',
  'Copy to another app',
  'Cut',
  'Paste',
  'Select all',
  'Select first parent',
  'Copy with workflows',
  'Copy conditional expressions',
  'Copy style',
  'Copy layout settings',
  'Paste with workflows',
  'Paste conditional expressions',
  'Paste style',
  'Paste layout settings',
);

export const InteractionType = {
  DISMISS_CLICKED: 'dismissed',
  CTA_CLICKED: 'cta_clicked',
} as const;

export const dataEventsList = [CREATED_NEW_DATA_FIELD, CREATED_NEW_DATA_TYPE, DATA_ACTION_DONE];
export const designEventsList = [CREATED_NEW_ELEMENT];
export const workflowEventsList = [ACTION_CREATED, EVENT_CREATED];

/** How often an author has done one of these is counted. */
export const eventsUsedForSegmentEventCount: string[] = [
  ...dataEventsList,
  ...designEventsList,
  ...workflowEventsList,
  APP_EDITED,
  USER_EDITED_APP,
];
export const eventsUsedForSegmentEventCountMap: Record<string, true> = Object.fromEntries(
  eventsUsedForSegmentEventCount.map((name) => [name, true]),
);
