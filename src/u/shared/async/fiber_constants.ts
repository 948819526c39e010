/*
 * Gathers the fixed texts for server fibers: the message of a timeout, the kinds of work and the
 * names of tags. Kinds that belong to a route reuse the route's constant, and `as const` keeps the
 * tag texts as literal types.
 */
import {
  API_ROUTE,
  API_SERVICE_ROUTE,
  DATA_ROUTE,
  FILEUPLOAD_ROUTE,
  PACKAGER_ROUTE,
  WORKFLOW_ROUTE,
} from '@/constants/routes';

/** Message of the error that a server too busy to answer gives. It is never retried. */
export const QUEUE_TIMEOUT = 'Operation timed out -- app too busy';

/** What a server fiber works at. */
export const SYSTEM_FIBER = 'SYSTEM_FIBER';
export const SERVICEHOSTER = 'servicehoster';
export const RUNNING_TASK = 'running_task';
export const RUN_DATA_TRIGGER_WORKFLOW = 'run_data_trigger_workflow';
export const PERCOLATE_FIBER = 'percolate_fiber';
export const MULTI_PERCOLATE_FIBER = 'multi_percolate_fiber';
export const PAGE = 'page';
/**
 * From here on a kind is the route constant itself, so changing a route also changes the kind that
 * is compared or stored for it.
 */
export const PACKAGE = PACKAGER_ROUTE;
export const FILE_UPLOAD = FILEUPLOAD_ROUTE;
export const WORKFLOW = WORKFLOW_ROUTE;
/**
 * Equal to the data route's text, although the two names differ.
 */
export const ELASTICSEARCH = DATA_ROUTE;
export const API_SERVICE = API_SERVICE_ROUTE;
export const API = API_ROUTE;

/** Names of the tags that a server fiber carries. */
export const FiberTag = {
  Appname: 'appname',
  AppVersion: 'app_version',
  APIEndpoint: 'api_endpoint',
  AppEditorPath: 'appeditor_path',
  CSVFileName: 'csv_file_name',
  EServiceCommand: 'eservice_command',
  ExternalAPIID: 'external_api_id',
  PageName: 'page_name',
  Path: 'path',
  Platform: 'platform',
  Processing: 'processing',
  SearchPath: 'search_path',
  Service: 'service',
  SchedulerName: 'scheduler_name',
  SyncRun: 'syncrun',
  UserAppname: 'user_appname',
  UserAppVersion: 'user_app_version',
  WorkflowItem: 'workflow_item',
  WorkflowID: 'workflow_id',
  WorkflowActionID: 'workflow_action_id',
  WorkflowConditionEvaluation: 'workflow_condition_evaluation',
  APINetworkOperation: 'api_network_operation',
} as const;
