import { BUILTIN_LABELS, BUILTIN_TITLES, JELLYFIN_SKIP_SCOPE } from '@/playback/skipRules';
import {
  SKIP_MODE_LABELS,
  SKIP_MODES,
  type SkipMode,
  setSkipMode,
  skipKey,
  skipModeFor,
  useSkipSettings,
} from '@/settings/skip';
import { ChoiceRow } from '@/ui/settingsChoices';
import { Group } from '@/ui/settingsRows';

/** A kind of marked segment, and what to do with it while the user chose nothing. */
type SkipLabel = { id: string; title: string; default: SkipMode };

const MODES = SKIP_MODES.map((value) => ({ value, label: SKIP_MODE_LABELS[value] }));

/** What the player does at the segments that a server, or someone else, marks. */
export function SkipLabelGroup({
  scope,
  labels,
  title,
  footer,
}: {
  scope: string;
  labels: readonly SkipLabel[];
  title: string;
  footer: string;
}) {
  const { modes } = useSkipSettings();
  if (!labels.length) return null;
  return (
    <Group title={title} footer={footer}>
      {labels.map((label) => {
        const key = skipKey(scope, label.id);
        const usual = { value: 'default' as const, label: `Default: ${SKIP_MODE_LABELS[label.default]}` };
        return (
          <ChoiceRow
            key={key}
            icon="forward.fill"
            label={label.title}
            options={[usual, ...MODES]}
            selected={modes[key]?.mode ?? usual.value}
            value={SKIP_MODE_LABELS[skipModeFor(modes, scope, label.id, { [label.id]: label.default })]}
            onSelect={(mode) => setSkipMode(key, mode === 'default' ? null : mode)}
            last={label === labels.at(-1)}
          />
        );
      })}
    </Group>
  );
}

const SERVER_LABELS = BUILTIN_LABELS.map((id) => ({
  id,
  title: BUILTIN_TITLES[id],
  default: 'ask' as const,
}));

export const SkipSection = () => (
  <SkipLabelGroup
    scope={JELLYFIN_SKIP_SCOPE}
    labels={SERVER_LABELS}
    title="Skip segments"
    footer="For intros, credits and other parts your server marks. Skip automatically shows Undo for a few seconds."
  />
);
