import { useRef } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { WebView, type WebViewMessageEvent } from 'react-native-webview';
import { answerScript } from './answerScript';
import { quorvaneAndroid } from './nativeModules';

export type WebPanelProps = {
  url: string;
  /** Only pages from there are heard and answered, wherever the user has gone on to meanwhile. */
  origin: string;
  /** What a page has posted, and what to answer; null for no answer. */
  onMessage(data: unknown): Promise<object | null>;
  /** The page has died, and needs a new view. */
  onStopped(): void;
  style?: StyleProp<ViewStyle>;
};

/** Without the system's part for web pages the panel would end the app. */
export const showsWebPages = (): boolean => quorvaneAndroid?.hasWebView() !== false;

const originOf = (url: string): string | null => {
  try {
    return new URL(url).origin;
  } catch {
    return null;
  }
};

const EVERYWHERE = ['*'];

/** A web page within a page of the app, with which it can talk. */
export function WebPanel({ url, origin, onMessage, onStopped, style }: WebPanelProps) {
  const view = useRef<WebView>(null);
  const hear = async ({ nativeEvent }: WebViewMessageEvent) => {
    // The origin of the frame that has posted it.
    if (originOf(nativeEvent.url) !== origin) return;
    const answer = await onMessage(nativeEvent.data);
    // By now another page may be there, to which the answer would go.
    if (answer) view.current?.injectJavaScript(answerScript(origin, answer));
  };
  return (
    <WebView
      ref={view}
      source={{ uri: url }}
      onMessage={(event) => void hear(event)}
      onRenderProcessGone={onStopped}
      // Left to itself the view opens other apps for any page that asks.
      originWhitelist={EVERYWHERE}
      onShouldStartLoadWithRequest={(to) => /^(https?|about|blob):/i.test(to.url)}
      allowsInlineMediaPlayback
      // Android would open a link for a new window where nobody sees it.
      setSupportMultipleWindows={false}
      style={[{ backgroundColor: 'transparent' }, style]}
    />
  );
}
