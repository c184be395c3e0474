import { Text } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { sizes, type } from '@/theme/tokens';

/** Who made it, where no pictures of them are known. */
export function Credits({ credits = [] }: { credits?: readonly string[] }) {
  const styles = useStyles(makeStyles);
  return credits.map((credit) => (
    <Text key={credit} numberOfLines={3} style={[styles.credit, scriptStyle(credit, styles.credit, true)]}>
      {credit}
    </Text>
  ));
}

const makeStyles = createStyles(({ c }) => ({
  credit: {
    ...font(type.footnote),
    color: c.text2,
    maxWidth: isTV ? scaled(sizes.readableWidth) : sizes.readableWidth,
  },
}));
