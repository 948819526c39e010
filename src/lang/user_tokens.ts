import { track } from '@/client/analytics';
import { DELETED_USER_TOKEN_STRING } from '@/constants/user_tokens';
import type { EditedApp } from '@/editor/host';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';

/* How authors add colours and fonts of their own, and delete them. */

interface Token {
  name: string;
  description: string;
  /** Its place among the tokens of its variant. */
  order: number;
  /** It still stands for what it stood for. */
  deleted: boolean;
}

/** By variant and id. */
export type Tokens<T> = Record<string, Record<string, T>>;

const settings = { Color: 'color_tokens_user', Font: 'font_tokens_user' } as const;
type Kind = keyof typeof settings;

function write(kind: Kind, tokens: Tokens<Token>): void {
  const app = or_throw().app() as EditedApp;
  app.set_setting(true, settings[kind], tokens);
  app.commit();
}

function report(event: string, kind: Kind, token: string, variant: string, about: Token): void {
  const { name, description } = about;
  track(event, { app: or_throw().appname(), token, variant, name, description, type: kind });
}

/** Gives the id of the new token. */
export function add_token<T extends Token>(
  kind: Kind,
  tokens: Tokens<T>,
  variant: string,
  given: Omit<T, 'order' | 'deleted'>,
): string {
  const id = (or_throw().app() as EditedApp).uid();
  const of_variant = own(tokens, variant) ?? {};
  const token = { ...given, order: Object.keys(of_variant).length, deleted: false } as T;
  report('Styles Variable Created', kind, id, variant, token);
  write(kind, { ...tokens, [variant]: { ...of_variant, [id]: token } });
  return id;
}

export function delete_token(kind: Kind, tokens: Tokens<Token>, variant: string, id: string): void {
  const of_variant = own(tokens, variant);
  const deleted = own(of_variant, id);
  if (!of_variant || !deleted) return;
  report('Styles Variable Deleted', kind, id, variant, deleted);
  const changed = Object.entries(of_variant).map(([key, token]): [string, Token] => {
    if (key !== id) {
      return [key, { ...token, order: token.order - Number(token.order > deleted.order) }];
    }
    return [key, { ...token, deleted: true, name: token.name + DELETED_USER_TOKEN_STRING }];
  });
  write(kind, { ...tokens, [variant]: Object.fromEntries(changed) });
}
