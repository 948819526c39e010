/*
 * Collects the built-in workflow actions in one table and finds an action by its type name. The
 * table holds functions that return the definitions, and on_demand turns it into core_actions, the
 * default export. get_action_object looks there first and goes on to the plugins when the name is
 * not built in, so its callers need not know where an action comes from. The literal keys also
 * give OfActions its names, by which other tables are checked at compile time. A new action needs
 * an import and an entry here, and its key is the name under which it is found.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { get_plugin } from '@/services/shared/plugin_getter';
import { own } from '@/u/shared/k_object';
import { on_demand } from '@/u/shared/on_demand';
import { ChangeEmailForAnotherUser } from './accounts/ChangeEmailForAnotherUser';
import { Check2FAToken } from './accounts/Check2FAToken';
import { CheckUserPassword } from './accounts/CheckUserPassword';
import { CookieOptIn } from './accounts/CookieOptIn';
import { CookieOptOut } from './accounts/CookieOptOut';
import { CreateUserAccount } from './accounts/CreateUserAccount';
import { Disable2FA } from './accounts/Disable2FA';
import { Generate2FAQRCode } from './accounts/Generate2FAQRCode';
import { GenerateOneTimeCodes } from './accounts/GenerateOneTimeCodes';
import { LogIn } from './accounts/LogIn';
import { LogOut } from './accounts/LogOut';
import { LogOutOtherSessions } from './accounts/LogOutOtherSessions';
import { MakeChangeCurrentUser } from './accounts/MakeChangeCurrentUser';
import { OAuthLogin } from './accounts/OAuthLogin';
import { ResetPassword } from './accounts/ResetPassword';
import { SendConfirmationEmail } from './accounts/SendConfirmationEmail';
import { SendMagicLink } from './accounts/SendMagicLink';
import { SendPasswordResetEmail } from './accounts/SendPasswordResetEmail';
import { SetTemporaryPassword } from './accounts/SetTemporaryPassword';
import { SignUp } from './accounts/SignUp';
import { UpdateCredentials } from './accounts/UpdateCredentials';
import { Validate2FAToken } from './accounts/Validate2FAToken';
import { WebBrowserLogin } from './accounts/WebBrowserLogin';
import { APIReturnData } from './data/APIReturnData';
import { ChangeListOfThings } from './data/ChangeListOfThings';
import { ChangeThing } from './data/ChangeThing';
import { CopyListOfThings } from './data/CopyListOfThings';
import { DeleteListOfThings } from './data/DeleteListOfThings';
import { DeleteThing } from './data/DeleteThing';
import { DeleteUploadedFile } from './data/DeleteUploadedFile';
import { DownloadDataAsCSV } from './data/DownloadDataAsCSV';
import { NewThing } from './data/NewThing';
import { SetSlug } from './data/SetSlug';
import { UploadCSVData } from './data/UploadCSVData';
import { GetCurrentLocation } from './device/GetCurrentLocation';
import { LaunchCamera } from './device/LaunchCamera';
import { LaunchImageLibrary } from './device/LaunchImageLibrary';
import { RequestLocationPermissions } from './device/RequestLocationPermissions';
import { RequestPushNotificationPermissions } from './device/RequestPushNotificationPermissions';
import { AnimateElement } from './elements/AnimateElement';
import { CancelUpload } from './elements/CancelUpload';
import { HideElement } from './elements/HideElement';
import { ResetInputs } from './elements/ResetInputs';
import { ScrollToElement } from './elements/ScrollToElement';
import { SelectAll } from './elements/SelectAll';
import { SelectNone } from './elements/SelectNone';
import { SetCheckboxState } from './elements/SetCheckboxState';
import { SetCustomState } from './elements/SetCustomState';
import { SetFocusToElement } from './elements/SetFocusToElement';
import { SetSelectedState } from './elements/SetSelectedState';
import { ShowElement } from './elements/ShowElement';
import { ToggleElement } from './elements/ToggleElement';
import { SendEmail } from './messages/SendEmail';
import { SendICSFileEmail } from './messages/SendICSFileEmail';
import { SendPushNotification } from './messages/SendPushNotification';
import { ChangePage } from './navigation/ChangePage';
import { GoPrevious } from './navigation/GoPrevious';
import { MobileNavigate } from './navigation/MobileNavigate';
import { MobileNavigateToTab } from './navigation/MobileNavigateToTab';
import { OpenURL } from './navigation/OpenURL';
import { RefreshPage } from './navigation/RefreshPage';
import { RunInnerApp } from './navigation/RunInnerApp';
import { SetViewProperty } from './navigation/SetViewProperty';
import { AlertShowMessage } from './shown_data/AlertShowMessage';
import { ClearMapMarkers } from './shown_data/ClearMapMarkers';
import { DisplayGroupData } from './shown_data/DisplayGroupData';
import { DisplayListData } from './shown_data/DisplayListData';
import { DisplayMapMarkerData } from './shown_data/DisplayMapMarkerData';
import { ListClear } from './shown_data/ListClear';
import { ListGoToPage } from './shown_data/ListGoToPage';
import { ListShowNext } from './shown_data/ListShowNext';
import { ListShowPrevious } from './shown_data/ListShowPrevious';
import { MapAdjustZoom } from './shown_data/MapAdjustZoom';
import { ResetGroup } from './shown_data/ResetGroup';
import { ScrollToListEntry } from './shown_data/ScrollToListEntry';
import { SetCurrentMapMarker } from './shown_data/SetCurrentMapMarker';
import { CancelListScheduledAPIEvent } from './workflows/CancelListScheduledAPIEvent';
import { CancelScheduledAPIEvent } from './workflows/CancelScheduledAPIEvent';
import { PauseWFClient } from './workflows/PauseWFClient';
import { ScheduleAPIEvent } from './workflows/ScheduleAPIEvent';
import { ScheduleAPIEventOnList } from './workflows/ScheduleAPIEventOnList';
import { ScheduleCustom } from './workflows/ScheduleCustom';
import { SetRecurringEvent } from './workflows/SetRecurringEvent';
import { TerminateWorkflow } from './workflows/TerminateWorkflow';
import { TriggerCustomEvent } from './workflows/TriggerCustomEvent';
import { TriggerCustomEventFromReusable } from './workflows/TriggerCustomEventFromReusable';
import { TriggerCustomOnChange } from './workflows/TriggerCustomOnChange';

export { get_element_id_field, get_element_id_field_metadata } from './utilities/element_field';

/** The built-in workflow actions by type name; one that only pages have is entered here, too. */
const definitions = {
  // Accounts.
  SignUp: () => SignUp,
  // An imported name is read when its function is called, not while this table is built, so an
  // import cycle through one of the definitions does not fail here on a binding that has no value
  // yet.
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
  // Its definition has no run, unlike that of SendEmail: it names the server_method and leaves it
  // at that.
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
  // Has no run in its definition, like RefreshPage. Its condition is the opposite of
  // MobileNavigate's, so a root meets one of the two and not both.
  ChangePage: () => ChangePage,
  RefreshPage: () => RefreshPage,
  MobileNavigateToTab: () => MobileNavigateToTab,
  // Text without '//' whose part before the first colon is not in href_attributes gets '//' in
  // front, so 'shop/list' becomes '//shop/list'. An empty address stays empty, and a value that is
  // no string throws before the phone is asked.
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
  // Hands on positions that count from 1, in the order of the list: with the entries a, b, c and
  // the values c and b the result is [2, 3]. A value that is not among the entries is passed over,
  // and without entries the result is empty.
  SetSelectedState: () => SetSelectedState,
  SelectAll: () => SelectAll,
  SelectNone: () => SelectNone,
  CancelUpload: () => CancelUpload,
  ScrollToElement: () => ScrollToElement,
  AnimateElement: () => AnimateElement,
  // A failed search for the target is logged, and the callback gets no error, so the workflow goes
  // on.
  SetFocusToElement: () => SetFocusToElement,
  // What groups, lists and maps show.
  DisplayGroupData: () => DisplayGroupData,
  ResetGroup: () => ResetGroup,
  // Its callback passes an error on but gives null as the result, whatever send_to_target hands
  // over.
  DisplayListData: () => DisplayListData,
  ListClear: () => ListClear,
  ListShowNext: () => ListShowNext,
  ListShowPrevious: () => ListShowPrevious,
  ListGoToPage: () => ListGoToPage,
  // Without an entry no scroll message is sent, yet the callback still runs. Otherwise the message
  // leaves 100 ms after the target was found, on a timer set through the target itself.
  ScrollToListEntry: () => ScrollToListEntry,
  AlertShowMessage: () => AlertShowMessage,
  DisplayMapMarkerData: () => DisplayMapMarkerData,
  SetCurrentMapMarker: () => SetCurrentMapMarker,
  ClearMapMarkers: () => ClearMapMarkers,
  // Logs a failure and calls back without it, so trouble with the map does not reach the workflow
  // as an error.
  MapAdjustZoom: () => MapAdjustZoom,
} satisfies Record<string, () => ActionDefinition>;

/** A table by the names of actions: one that is no action is an error. */
export type OfActions<Entry> = Readonly<Partial<Record<keyof typeof definitions, Entry>>>;

/**
 * The table uses satisfies so that its entries are checked while its keys stay literal. Annotated
 * as a Record by string, keyof would widen to string, and a misspelled action in an OfActions
 * table would compile.
 */
const core_actions = on_demand<ActionDefinition>(definitions);
export default core_actions;

/** Also of a plugin. */
export function get_action_object(type: string): ActionDefinition | undefined {
  // The type is any string here, so the table is asked through own: a plain index could also find
  // inherited names such as 'constructor'. Built-in actions come first, so a plugin's action of
  // the same name is not reached.
  const built_in = own(core_actions, type);
  if (built_in) return built_in;
  // The plugin's id is all that is taken from the split. get_action below gets the whole type, not
  // the rest that was split off.
  const [plugin_id] = get_plugin_and_type(type);
  // The result is undefined if the name yields no plugin id, if that plugin is not found or if it
  // has no such action. Callers have to deal with that case.
  return plugin_id ? get_plugin(plugin_id)?.get_action(type) : undefined;
}
