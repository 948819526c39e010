// @vitest-environment happy-dom
import type { WebViewProps } from 'react-native-webview';
import { expect, test, vi } from 'vitest';
import { draw } from '../../test/draw';

/**
 * The mocked view keeps the props of its latest draw here, and the test calls the handlers among
 * them as the phone would.
 */
let given: Record<string, (event: object) => void>;
vi.mock('react-native-webview', () => ({
  WebView(props: WebViewProps) {
    given = props as typeof given;
    return null;
  },
}));

// The phone's own form.
import { WebPage } from './web_page.tsx';

test('a message comes from the page on show, also where only its server is named', async () => {
  const heard = vi.fn();
  const base = 'https://shop.test/version-test';
  await draw(<WebPage address={base} on_message={heard} />);
  const send = (url: string) => given.onMessage?.({ nativeEvent: { data: 'session', url } });
  send('https://shop.test');
  given.onNavigationStateChange?.({ url: `${base}/login` });
  send('https://shop.test');
  send('https://shop.test/other');
  send('https://shop');
  expect(heard.mock.calls.map(([, from]) => from)).toEqual([
    base,
    `${base}/login`,
    'https://shop.test/other',
    'https://shop',
  ]);
});
