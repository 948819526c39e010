import { Image, type ImageProps } from 'expo-image';
import { useState } from 'react';
import { or_throw } from '@/lib';
import { load_in_session } from '@/platform/session_pictures';

interface Props extends Omit<ImageProps, 'recyclingKey'> {
  source: string | undefined;
}

/**
 * A private file opens in its readers' sessions alone. So what the app's own server refuses to a
 * phone's picture view is asked for once more, as the user. And what fails without a connection is
 * asked for again when there is one.
 */
export function Picture({ source, onError, ...props }: Props) {
  const [own, set_own] = useState<{ address: string; content: string }>();
  const content = own && own.address === source ? own.content : undefined;
  const [attempt, set_attempt] = useState(0);

  const answer_error: typeof onError = async (event) => {
    const found = !content && source ? await load_as_user(source) : undefined;
    if (source && found) {
      set_own({ address: source, content: found });
      return;
    }
    onError?.(event);
    const { location } = or_throw();
    if (!location.is_online()) location.once_online(() => set_attempt(attempt + 1));
  };
  return (
    <Image
      {...props}
      // Another picture view asks again.
      key={attempt}
      source={content ?? source}
      // The last picture goes before the next one has come: beside a new name it would be wrong.
      recyclingKey={source}
      onError={answer_error}
    />
  );
}

/** What fails here has failed before, and is told as that. */
async function load_as_user(address: string): Promise<string | undefined> {
  const { origin } = new URL(or_throw().location.get_server_base());
  if (!address.startsWith(`${origin}/`)) return undefined;
  return load_in_session(address).catch(() => undefined);
}
