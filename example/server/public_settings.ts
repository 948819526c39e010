import type { Definition } from '../app/ship.ts';

interface PublicSettings {
  allow_iframe?: boolean;
  /** Where users are asked for the code of their second factor. */
  check_2fa_page?: string;
}

/** Those that the server goes by, too. */
export const public_settings = ({ settings }: Definition): PublicSettings =>
  (settings as { client_safe?: PublicSettings })?.client_safe ?? {};
