import { useEffect, useEffectEvent, useRef } from 'react';
import { View } from 'react-native';
import type { WebPanelProps } from './webPanel';

/** Such a page can't move the app's own window. */
const ALLOWED = 'allow-scripts allow-same-origin allow-forms';

export const showsWebPages = (): boolean => true;

export function WebPanel({ url, origin, onMessage, onStopped, style }: WebPanelProps) {
  const place = useRef<View>(null);
  const hear = useEffectEvent((data: unknown) => onMessage(data));
  const stop = useEffectEvent(() => onStopped());
  useEffect(() => {
    const frame = document.createElement('iframe');
    frame.sandbox.value = ALLOWED;
    frame.style.cssText = 'width: 100%; height: 100%; border: 0';
    frame.src = url;
    const listen = async (event: MessageEvent) => {
      if (event.source !== frame.contentWindow || event.origin !== origin) return;
      const answer = await hear(event.data);
      // The browser hands it to a page from there only.
      if (answer) frame.contentWindow?.postMessage(answer, origin);
    };
    // Nothing tells of a page that died: a test sends this event.
    frame.addEventListener('error', () => stop());
    window.addEventListener('message', listen);
    (place.current as unknown as HTMLElement).append(frame);
    return () => {
      window.removeEventListener('message', listen);
      frame.remove();
    };
  }, [url, origin]);
  return <View ref={place} style={style} />;
}
