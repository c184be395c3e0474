import { ScrollView, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { spacing } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { isIconName } from '@/ui/icon';
import { TvButton } from '@/ui/tvButtons';
import { RoundAction } from './actionButton';
import { ResumeBar } from './playBlock';

export type PlainPrimary = {
  label: string;
  /** How much was seen, from 0 to 1; null when nothing is known of that. */
  progress: number | null;
  disabled?: boolean;
  onPress(): void;
};

export type PlainAction = {
  key?: string;
  /** From outside: it may name no icon of the app. */
  icon: string;
  label: string;
  active?: boolean;
  onPress(): void;
};

const DEFAULT_ROUND_ICON = 'square.grid.2x2';

export function PlainPlay({ label, progress, disabled = false, onPress }: PlainPrimary) {
  if (isTvModern)
    return (
      <View style={{ alignItems: 'flex-start' }}>
        <TvButton
          label={label}
          icon="play.fill"
          variant="primary"
          progress={progress}
          firstFocus
          onPress={() => {
            if (!disabled) onPress();
          }}
        />
      </View>
    );
  return (
    <View>
      <Button title={label} icon="play.fill" disabled={disabled} preferredFocus={isTV} onPress={onPress} />
      {progress !== null && <ResumeBar progress={progress} word="watched" />}
    </View>
  );
}

type PlainActionsProps = {
  actions: readonly PlainAction[];
  firstFocus: boolean;
  /** How far the row reaches out over the margin of what holds it. */
  inset: number;
  centered: boolean;
};

/** The buttons beside the play button, which scroll when there are many. */
export function PlainActions({ actions, firstFocus, inset, centered }: PlainActionsProps) {
  if (!actions.length) return null;
  const Control = isTvModern ? TvButton : RoundAction;
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      style={{ marginHorizontal: -inset, marginTop: spacing.xs, flexGrow: 0 }}
      contentContainerStyle={{
        flexGrow: 1,
        justifyContent: centered ? 'center' : 'flex-start',
        gap: isTvModern ? u(tvm.size.actionGap) : spacing.xl,
        paddingHorizontal: inset,
        paddingVertical: isTV ? spacing.md : 0,
      }}
    >
      {actions.map(({ key, icon, ...action }, at) => (
        <Control
          key={key ?? action.label}
          {...action}
          icon={isIconName(icon) ? icon : DEFAULT_ROUND_ICON}
          firstFocus={isTV && firstFocus && at === 0}
        />
      ))}
    </ScrollView>
  );
}
