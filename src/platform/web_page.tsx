import { useRef } from 'react';
import { StyleSheet } from 'react-native';
import { WebView } from 'react-native-webview';

export interface WebPageProps {
  address: string;
  /** Given to whoever asks for a login, wherever the page leads. */
  credential?: { username: string; password: string };
  /** Run in each page once it has loaded. */
  script?: string;
  /** Whether the page may lead there. */
  may_open?(address: string): boolean;
  /** A text that a page has sent, and the address of that page. */
  on_message?(text: unknown, from: string): void;
}

/** A page of the web within the app. */
export function WebPage({ address, credential, script = '', may_open, on_message }: WebPageProps) {
  const shown = useRef(address);
  return (
    <WebView
      style={StyleSheet.absoluteFill}
      source={{ uri: address }}
      sharedCookiesEnabled
      nestedScrollEnabled
      basicAuthCredential={credential}
      injectedJavaScript={script}
      onShouldStartLoadWithRequest={({ url, isTopFrame }) =>
        isTopFrame === false || !may_open || may_open(url)
      }
      onNavigationStateChange={({ url }) => {
        shown.current = url;
      }}
      // Android names only the server of the page that sends.
      onMessage={({ nativeEvent: { data, url } }) =>
        on_message?.(data, shown.current.startsWith(`${url}/`) ? shown.current : url)
      }
    />
  );
}
