import type { ActionDefinition } from '@/lang/contracts/action';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { get_plugin } from '@/services/shared/plugin_getter';
import { own } from '@/u/shared/k_object';
import { on_demand } from '@/u/shared/on_demand';
import { AlertShowMessage } from './AlertShowMessage';
import { AnimateElement } from './AnimateElement';
import { APIReturnData } from './APIReturnData';
import { CancelListScheduledAPIEvent } from './CancelListScheduledAPIEvent';
import { CancelScheduledAPIEvent } from './CancelScheduledAPIEvent';
import { CancelUpload } from './CancelUpload';
import { ChangeEmailForAnotherUser } from './ChangeEmailForAnotherUser';
import { ChangeListOfThings } from './ChangeListOfThings';
import { ChangePage } from './ChangePage';
import { ChangeThing } from './ChangeThing';
import { Check2FAToken } from './Check2FAToken';
import { CheckUserPassword } from './CheckUserPassword';
import { ClearMapMarkers } from './ClearMapMarkers';
import { CookieOptIn } from './CookieOptIn';
import { CookieOptOut } from './CookieOptOut';
import { CopyListOfThings } from './CopyListOfThings';
import { CreateUserAccount } from './CreateUserAccount';
import { DeleteListOfThings } from './DeleteListOfThings';
import { DeleteThing } from './DeleteThing';
import { DeleteUploadedFile } from './DeleteUploadedFile';
import { Disable2FA } from './Disable2FA';
import { DisplayGroupData } from './DisplayGroupData';
import { DisplayListData } from './DisplayListData';
import { DisplayMapMarkerData } from './DisplayMapMarkerData';
import { DownloadDataAsCSV } from './DownloadDataAsCSV';
import { Generate2FAQRCode } from './Generate2FAQRCode';
import { GenerateOneTimeCodes } from './GenerateOneTimeCodes';
import { GetCurrentLocation } from './GetCurrentLocation';
import { GoPrevious } from './GoPrevious';
import { HideElement } from './HideElement';
import { LaunchCamera } from './LaunchCamera';
import { LaunchImageLibrary } from './LaunchImageLibrary';
import { ListClear } from './ListClear';
import { ListGoToPage } from './ListGoToPage';
import { ListShowNext } from './ListShowNext';
import { ListShowPrevious } from './ListShowPrevious';
import { LogIn } from './LogIn';
import { LogOut } from './LogOut';
import { LogOutOtherSessions } from './LogOutOtherSessions';
import { MakeChangeCurrentUser } from './MakeChangeCurrentUser';
import { MapAdjustZoom } from './MapAdjustZoom';
import { MobileNavigate } from './MobileNavigate';
import { MobileNavigateToTab } from './MobileNavigateToTab';
import { NewThing } from './NewThing';
import { OAuthLogin } from './OAuthLogin';
import { OpenURL } from './OpenURL';
import { PauseWFClient } from './PauseWFClient';
import { RefreshPage } from './RefreshPage';
import { RequestLocationPermissions } from './RequestLocationPermissions';
import { RequestPushNotificationPermissions } from './RequestPushNotificationPermissions';
import { ResetGroup } from './ResetGroup';
import { ResetInputs } from './ResetInputs';
import { ResetPassword } from './ResetPassword';
import { RunInnerApp } from './RunInnerApp';
import { ScheduleAPIEvent } from './ScheduleAPIEvent';
import { ScheduleAPIEventOnList } from './ScheduleAPIEventOnList';
import { ScheduleCustom } from './ScheduleCustom';
import { ScrollToElement } from './ScrollToElement';
import { ScrollToListEntry } from './ScrollToListEntry';
import { SelectAll } from './SelectAll';
import { SelectNone } from './SelectNone';
import { SendConfirmationEmail } from './SendConfirmationEmail';
import { SendEmail } from './SendEmail';
import { SendICSFileEmail } from './SendICSFileEmail';
import { SendMagicLink } from './SendMagicLink';
import { SendPasswordResetEmail } from './SendPasswordResetEmail';
import { SendPushNotification } from './SendPushNotification';
import { SetCheckboxState } from './SetCheckboxState';
import { SetCurrentMapMarker } from './SetCurrentMapMarker';
import { SetCustomState } from './SetCustomState';
import { SetFocusToElement } from './SetFocusToElement';
import { SetRecurringEvent } from './SetRecurringEvent';
import { SetSelectedState } from './SetSelectedState';
import { SetSlug } from './SetSlug';
import { SetTemporaryPassword } from './SetTemporaryPassword';
import { SetViewProperty } from './SetViewProperty';
import { ShowElement } from './ShowElement';
import { SignUp } from './SignUp';
import { TerminateWorkflow } from './TerminateWorkflow';
import { ToggleElement } from './ToggleElement';
import { TriggerCustomEvent } from './TriggerCustomEvent';
import { TriggerCustomEventFromReusable } from './TriggerCustomEventFromReusable';
import { TriggerCustomOnChange } from './TriggerCustomOnChange';
import { UpdateCredentials } from './UpdateCredentials';
import { UploadCSVData } from './UploadCSVData';
import { Validate2FAToken } from './Validate2FAToken';
import { WebBrowserLogin } from './WebBrowserLogin';

export { get_element_id_field, get_element_id_field_metadata } from './utilities/element_field';

/** The built-in workflow actions by type name. */
const core_actions = on_demand<ActionDefinition>({
  // Accounts.
  SignUp: () => SignUp,
  OAuthLogin: () => OAuthLogin,
  WebBrowserLogin: () => WebBrowserLogin,
  LogIn: () => LogIn,
  LogOut: () => LogOut,
  CookieOptIn: () => CookieOptIn,
  CookieOptOut: () => CookieOptOut,
  UpdateCredentials: () => UpdateCredentials,
  ChangeEmailForAnotherUser: () => ChangeEmailForAnotherUser,
  MakeChangeCurrentUser: () => MakeChangeCurrentUser,
  SendPasswordResetEmail: () => SendPasswordResetEmail,
  SendMagicLink: () => SendMagicLink,
  SendConfirmationEmail: () => SendConfirmationEmail,
  ResetPassword: () => ResetPassword,
  CreateUserAccount: () => CreateUserAccount,
  CheckUserPassword: () => CheckUserPassword,
  SetTemporaryPassword: () => SetTemporaryPassword,
  LogOutOtherSessions: () => LogOutOtherSessions,
  Generate2FAQRCode: () => Generate2FAQRCode,
  Validate2FAToken: () => Validate2FAToken,
  Check2FAToken: () => Check2FAToken,
  Disable2FA: () => Disable2FA,
  GenerateOneTimeCodes: () => GenerateOneTimeCodes,
  // The phone's own screens.
  LaunchImageLibrary: () => LaunchImageLibrary,
  LaunchCamera: () => LaunchCamera,
  RequestPushNotificationPermissions: () => RequestPushNotificationPermissions,
  RequestLocationPermissions: () => RequestLocationPermissions,
  GetCurrentLocation: () => GetCurrentLocation,
  // Messages.
  SendEmail: () => SendEmail,
  SendICSFileEmail: () => SendICSFileEmail,
  SendPushNotification: () => SendPushNotification,
  // Data.
  NewThing: () => NewThing,
  ChangeThing: () => ChangeThing,
  DeleteThing: () => DeleteThing,
  ChangeListOfThings: () => ChangeListOfThings,
  DeleteListOfThings: () => DeleteListOfThings,
  CopyListOfThings: () => CopyListOfThings,
  SetSlug: () => SetSlug,
  DownloadDataAsCSV: () => DownloadDataAsCSV,
  UploadCSVData: () => UploadCSVData,
  DeleteUploadedFile: () => DeleteUploadedFile,
  APIReturnData: () => APIReturnData,
  // Other workflows.
  TriggerCustomEvent: () => TriggerCustomEvent,
  TerminateWorkflow: () => TerminateWorkflow,
  TriggerCustomEventFromReusable: () => TriggerCustomEventFromReusable,
  TriggerCustomOnChange: () => TriggerCustomOnChange,
  ScheduleCustom: () => ScheduleCustom,
  ScheduleAPIEvent: () => ScheduleAPIEvent,
  ScheduleAPIEventOnList: () => ScheduleAPIEventOnList,
  CancelScheduledAPIEvent: () => CancelScheduledAPIEvent,
  CancelListScheduledAPIEvent: () => CancelListScheduledAPIEvent,
  SetRecurringEvent: () => SetRecurringEvent,
  PauseWFClient: () => PauseWFClient,
  // The way through the app.
  GoPrevious: () => GoPrevious,
  MobileNavigate: () => MobileNavigate,
  ChangePage: () => ChangePage,
  RefreshPage: () => RefreshPage,
  MobileNavigateToTab: () => MobileNavigateToTab,
  OpenURL: () => OpenURL,
  RunInnerApp: () => RunInnerApp,
  SetViewProperty: () => SetViewProperty,
  // Elements.
  SetCustomState: () => SetCustomState,
  ResetInputs: () => ResetInputs,
  ShowElement: () => ShowElement,
  HideElement: () => HideElement,
  ToggleElement: () => ToggleElement,
  SetCheckboxState: () => SetCheckboxState,
  SetSelectedState: () => SetSelectedState,
  SelectAll: () => SelectAll,
  SelectNone: () => SelectNone,
  CancelUpload: () => CancelUpload,
  ScrollToElement: () => ScrollToElement,
  AnimateElement: () => AnimateElement,
  SetFocusToElement: () => SetFocusToElement,
  // What groups, lists and maps show.
  DisplayGroupData: () => DisplayGroupData,
  ResetGroup: () => ResetGroup,
  DisplayListData: () => DisplayListData,
  ListClear: () => ListClear,
  ListShowNext: () => ListShowNext,
  ListShowPrevious: () => ListShowPrevious,
  ListGoToPage: () => ListGoToPage,
  ScrollToListEntry: () => ScrollToListEntry,
  AlertShowMessage: () => AlertShowMessage,
  DisplayMapMarkerData: () => DisplayMapMarkerData,
  SetCurrentMapMarker: () => SetCurrentMapMarker,
  ClearMapMarkers: () => ClearMapMarkers,
  MapAdjustZoom: () => MapAdjustZoom,
});
export default core_actions;

/** Also of a plugin. */
export function get_action_object(type: string): ActionDefinition | undefined {
  const built_in = own(core_actions, type);
  if (built_in) return built_in;
  const [plugin_id] = get_plugin_and_type(type);
  return plugin_id ? get_plugin(plugin_id)?.get_action(type) : undefined;
}
