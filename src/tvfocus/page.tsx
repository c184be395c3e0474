import { useNavigation } from 'expo-router';
import {
  createContext,
  type ReactElement,
  type ReactNode,
  type Ref,
  use,
  useEffect,
  useLayoutEffect,
  useState,
} from 'react';
import { type FocusDestination, type FocusGuideMethods, View, type ViewProps } from 'react-native';
import { TVFocusGuideView } from '@/platform/tv';
import { isTV } from '@/theme/flags';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { createPageHandle, followScreen, type PageNavigation, type TvPageHandle } from './engine';

/** The page that holds a control; null outside the tab stacks. */
export const TvPageContext = createContext<TvPageHandle | null>(null);

type FocusGuideProps = ViewProps & {
  ref?: Ref<View>;
  /** Focus that enters goes to the control that had it last, else to the first one. */
  autoFocus?: boolean;
  /** Focus that enters goes to the first of these that is there. */
  destinations?: (View | null | undefined)[];
  /** Keys don't lead out on these sides. */
  trapFocus?: boolean;
  trapHorizontal?: boolean;
  trapVertical?: boolean;
  trapLeft?: boolean;
  trapRight?: boolean;
  trapUp?: boolean;
  trapDown?: boolean;
};

/** Groups controls for a TV's remote; elsewhere a plain view. */
export function TvFocusGuide({
  ref,
  autoFocus,
  destinations,
  trapFocus,
  trapHorizontal,
  trapVertical,
  trapLeft,
  trapRight,
  trapUp,
  trapDown,
  ...view
}: FocusGuideProps) {
  if (!isTV) return <View ref={ref} {...view} />;
  return (
    <TVFocusGuideView
      {...view}
      ref={ref as Ref<View & FocusGuideMethods>}
      autoFocus={autoFocus}
      destinations={destinations?.filter((target) => !!target) as FocusDestination[] | undefined}
      trapFocusUp={trapFocus || trapVertical || trapUp}
      trapFocusDown={trapFocus || trapVertical || trapDown}
      trapFocusLeft={trapFocus || trapHorizontal || trapLeft}
      trapFocusRight={trapFocus || trapHorizontal || trapRight}
    />
  );
}

/** Buttons side by side: the focus comes back to the one that had it, else to the first, or always to `destinations`. */
export const TvButtonRow = (row: FocusGuideProps) => <TvFocusGuide autoFocus {...row} />;

const FILL = { flex: 1 };

/** One screen of a tab stack: gives its controls a page, and takes the focus when it opens or returns. */
export function TvPage({ navigation, children }: { navigation: PageNavigation; children: ReactNode }) {
  const [page] = useState(createPageHandle);
  // With `ref={page.guide}` React Compiler takes the whole page for a ref, which mustn't be handed on.
  const { guide } = page;
  useEffect(() => followScreen(page, navigation), [page, navigation]);
  return (
    <TvPageContext value={page}>
      <TvFocusGuide ref={guide} autoFocus style={FILL}>
        {children}
      </TvFocusGuide>
    </TvPageContext>
  );
}

/** Around a screen beside the tabs: no stack gives it a page. */
export function TvLonePage({ children }: { children: ReactElement }) {
  const navigation = useNavigation();
  return isTV ? <TvPage navigation={navigation}>{children}</TvPage> : children;
}

/** Left padding that keeps a page clear of the modern look's rail. */
export const TV_RAIL_INSET = isTvModern ? u(tvm.size.rail) : 0;

const FullBleedContext = createContext<(on: boolean) => void>(() => {});

function TvScreenInset({ children }: { children: ReactNode }) {
  const [fullBleed, setFullBleed] = useState(false);
  return (
    <FullBleedContext value={setFullBleed}>
      <View style={{ flex: 1, paddingLeft: fullBleed ? 0 : TV_RAIL_INSET }}>{children}</View>
    </FullBleedContext>
  );
}

/** Lets this screen's pictures run under the rail; it then indents its own content by TV_RAIL_INSET. */
export function useTvFullBleed(): void {
  const setFullBleed = use(FullBleedContext);
  useLayoutEffect(() => {
    setFullBleed(true);
    return () => setFullBleed(false);
  }, [setFullBleed]);
}

type ScreenLayoutProps = { navigation: PageNavigation; children: ReactElement };

/** The layout around every screen of a tab stack. */
export const tvScreenLayout = isTV
  ? ({ navigation, children }: ScreenLayoutProps) => (
      <TvPage navigation={navigation}>
        {isTvModern ? <TvScreenInset>{children}</TvScreenInset> : children}
      </TvPage>
    )
  : undefined;
