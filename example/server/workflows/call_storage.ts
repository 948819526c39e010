import { HOUR_MS } from '../../../src/constants/time.ts';
import type { LoginTokens } from '../../../src/lang/contracts/service.ts';
import type { Accounts } from '../accounts/accounts.ts';
import type { Store } from '../data/store.ts';
import { keep_file } from '../files/files.ts';
import type { CallStorage } from '../runtime/host.ts';

interface World {
  store: Store;
  accounts: Pick<Accounts, 'find_login'>;
  /** Where everybody finds the server. */
  url: string;
}

/** What is known of a user at a service. */
type Known = { id?: string };

/** What a login needs when its user is back: often a secret, so it is kept no longer than that. */
interface Login {
  text: string;
  /** Milliseconds since the epoch. */
  until: number;
}

const LONGEST_LOGIN = HOUR_MS;

/** What calls to outside services leave with the server. */
export function call_storage({ store, accounts, url }: World): CallStorage {
  const logins = store.kept<Login>('login');
  const settings = store.kept<string>('private setting');
  const kept_tokens = store.kept<LoginTokens>('login tokens');
  /** In the published app and in its test version the same person may sign in. */
  const is_known = (provider: string, id: string) =>
    ['live', 'test'].some((database) => accounts.find_login(database, provider, id));
  store.on_write((written) => {
    for (const { before, after } of written) {
      if (after.type !== 'user' || after.data) continue;
      const logins = Object.entries((before?.data?.authentication ?? {}) as Record<string, Known>);
      for (const [provider, { id }] of logins) {
        if (id && !is_known(provider, id)) kept_tokens.drop(`${provider} ${id}`);
      }
    }
  });
  return {
    store_file: (name, type, content) =>
      url + keep_file(store, name, type, Buffer.from(content, 'base64')),
    small(key, value) {
      const now = Date.now();
      for (const [old, { until }] of logins.under('')) if (until <= now) logins.drop(old);
      if (value) logins.put(key, { text: value, until: now + LONGEST_LOGIN });
      return logins.get(key)?.text;
    },
    login_tokens(account, tokens) {
      if (tokens) kept_tokens.put(account, tokens);
      return kept_tokens.get(account);
    },
    private_settings: () => Object.fromEntries(settings.under('')),
    set_private_setting: (name, value) => settings.put(name, value),
  };
}
