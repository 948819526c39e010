import { build_config } from './constants/build_config';

/** Shared with the app's server, which reads what the phone enciphers. */
export interface DatabaseCipher {
  key_secret: string;
  iv_secret: string;
  salt: string;
  /** Of the derivation of key and initialisation vector. */
  iterations: number;
}

/** Keys that only some deployments set. */
interface DeploymentConfig {
  /** Without it no request for the app's data can be made. */
  database_cipher?: DatabaseCipher;
  is_dedicated?: boolean;
  dedicated_subdomain?: string;
  cookie_name_prefix?: string;
  offline?: boolean;
  echo_hostname?: string;
  hostname_modifier?: string;
  always_proxy_user_files?: boolean;
  vantor_hardcoded?: boolean;
  read_private_hardcode_apps?: boolean;
  allow_hardcode_writes?: boolean;
  stay_on_editor_load_errors?: boolean;
  ask_main_cluster_for_app_permissions?: boolean;
  run_mode_ids?: boolean;
  /** The platform's key at its mail service. */
  shared_sendgrid_key?: string;
  /** Settings by app name and path that stand in for those of the app's definition. */
  public_app_settings_override?: Record<string, Record<string, unknown>>;
  private_app_settings_override?: Record<string, Record<string, unknown>>;
}

/**
 * The one configuration record. Read a key when it is needed and never copy it: a deployment may
 * fill its keys in until the app loads.
 */
const client_config: typeof build_config & DeploymentConfig = build_config;
export default client_config;
