import type { RepeatMode } from '@/audio/queue';
import type { IconName } from '@/ui/icon';

const LABELS: Record<RepeatMode, string> = { off: 'Repeat off', all: 'Repeat all', one: 'Repeat one' };

export const repeatLook = (mode: RepeatMode): { icon: IconName; label: string } => ({
  icon: mode === 'one' ? 'repeat.1' : 'repeat',
  label: LABELS[mode],
});
