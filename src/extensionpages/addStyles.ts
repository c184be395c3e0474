import { createStyles } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';

export const makeAddStyles = createStyles(() => ({
  block: { padding: isTvModern ? u(24) : spacing.lg, gap: isTvModern ? u(24) : spacing.lg },
}));
