import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { View } from 'react-native';
import { useReducedMotion, useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useTvChrome } from '@/browse/billboard';
import { easing } from '@/theme/easing';
import { motion } from '@/theme/tokens';
import { tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { focusActivePage, focusView, hasLostFocus, isMenuFocused, setMenuFocused } from '@/tvfocus/engine';
import { tvKeyFromEvent } from '@/tvfocus/keys';
import { useTvBack, useTvRemote } from '@/tvfocus/remote';
import { menuRightAction, nowPlayingFocus } from './nowPlayingFocus';

const CLOSE_AFTER_BLUR_MS = 60;
const CLOSE_AFTER_PICK_MS = 80;
const OPEN_MS = isTvModern ? tvm.motion.menuOpen : motion.duration.fast;
const CLOSE_MS = isTvModern ? tvm.motion.menuClose : motion.duration.fast;

/** Opens the menu while one of its entries has the focus, and gives the focus back to the page. */
export function useMenu(content: RefObject<View | null>) {
  // The entries keep their labels until the closing menu has come to rest.
  const [phase, setPhase] = useState<'closed' | 'open' | 'closing'>('closed');
  const isOpen = phase === 'open';
  const reducedMotion = useReducedMotion();
  const progress = useSharedValue(0);
  const blurTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const pickTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const close = () => setPhase((now) => (now === 'open' ? (reducedMotion ? 'closed' : 'closing') : now));
  const rest = () => setPhase((now) => (now === 'closing' ? 'closed' : now));
  const done = () => {
    close();
    if (!focusActivePage()) focusView(content.current);
  };

  const animate = useEffectEvent((open: boolean) => {
    const duration = reducedMotion ? 0 : open ? OPEN_MS : CLOSE_MS;
    progress.set(
      withTiming(Number(open), { duration, easing: easing.standard }, (finished) => {
        if (finished && !open) scheduleOnRN(rest);
      }),
    );
  });
  useEffect(() => {
    animate(isOpen);
    useTvChrome.setState({ menuOpen: isOpen });
  }, [isOpen]);
  useEffect(
    () => () => {
      clearTimeout(blurTimer.current);
      clearTimeout(pickTimer.current);
    },
    [],
  );

  // Once the page has the focus again Back is meant for that, though the menu may still be closing.
  useTvBack(isOpen, () => isMenuFocused() && done());
  useTvRemote(true, (event) => {
    if (!isOpen && !isMenuFocused()) return;
    if (tvKeyFromEvent(event)?.key !== 'right') {
      if (isMenuFocused()) setPhase('open');
      return;
    }
    const { part, toggleAt, toggle } = nowPlayingFocus;
    const action = menuRightAction(part, toggleAt, performance.now());
    if (action === 'focus-toggle') focusView(toggle);
    else if (action === 'close') done();
  });

  return {
    /** Drawn at full width, with labels. */
    wide: phase !== 'closed',
    progress,
    doneSoon() {
      clearTimeout(pickTimer.current);
      pickTimer.current = setTimeout(done, CLOSE_AFTER_PICK_MS);
    },
    onFocus() {
      clearTimeout(blurTimer.current);
      setMenuFocused(true);
      // The focus may only rest here until the page has something for it. With the next key the viewer is here too.
      if (!hasLostFocus()) setPhase('open');
    },
    onBlur() {
      setMenuFocused(false);
      clearTimeout(blurTimer.current);
      blurTimer.current = setTimeout(close, CLOSE_AFTER_BLUR_MS);
    },
  };
}
export type Menu = ReturnType<typeof useMenu>;
