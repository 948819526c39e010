import { track } from '@/client/analytics';
import { DELETED_USER_TOKEN_STRING } from '@/constants/user_tokens';
import type { EditedApp } from '@/editor/host';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';

/* How authors add colours and fonts of their own, and delete them. */

export interface Token {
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

/** Each by itself: a colleague may just have added one that hasn't been heard of here. */
function write(kind: Kind, variant: string, tokens: Record<string, Token>): void {
  const app = or_throw().app() as EditedApp;
  for (const [id, token] of Object.entries(tokens)) {
    app.set_setting(true, `${settings[kind]}.${variant}.${id}`, token);
  }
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
  write(kind, variant, { [id]: token });
  return id;
}

export function delete_token(kind: Kind, tokens: Tokens<Token>, variant: string, id: string): void {
  const of_variant = own(tokens, variant);
  const deleted = own(of_variant, id);
  if (!of_variant || !deleted) return;
  report('Styles Variable Deleted', kind, id, variant, deleted);
  const behind = Object.entries(of_variant).filter(([, token]) => token.order > deleted.order);
  write(kind, variant, {
    ...Object.fromEntries(
      behind.map(([key, token]) => [key, { ...token, order: token.order - 1 }]),
    ),
    [id]: { ...deleted, deleted: true, name: deleted.name + DELETED_USER_TOKEN_STRING },
  });
}
