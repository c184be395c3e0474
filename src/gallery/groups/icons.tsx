/*
 * Draws the gallery's view of the icon set: one row compares two weights of the same icon and
 * tries an unknown name, and below it comes a tile for every key of ANDROID_SYMBOLS. Since the
 * tiles come from that table, an added symbol shows up here without a change.
 */
import { Text } from 'react-native';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { ANDROID_SYMBOLS } from '@/ui/iconNames';
import { Touchable } from '@/ui/touchable';
import { Line, Section } from '../parts';

/**
 * Each dot in a caption is followed by a zero-width space, so a name like "arrow.up.arrow.down"
 * can wrap inside its narrow tile.
 */
export function Icons() {
  const { c } = useTheme();
  return (
    <>
      <Section title="Weights, and a name that the app doesn't know">
        <Line>
          <Icon name="chevron.right" size={scaled(28)} color={c.text} />
          <Icon name="chevron.right" size={scaled(28)} color={c.text} weight="semibold" />
          <Icon name="toString" size={scaled(28)} color={c.text} />
        </Line>
      </Section>
      <Section title="All">
        <Line>
          {Object.keys(ANDROID_SYMBOLS).map((name) => (
            <Touchable
              key={name}
              containerStyle={{ alignSelf: 'flex-start' }}
              style={{ width: scaled(84), alignItems: 'center', gap: scaled(4) }}
            >
              <Icon name={name} size={scaled(28)} color={c.text} />
              <Text style={[font(type.caption2), { color: c.text2, textAlign: 'center' }]}>
                {name.replaceAll('.', '.\u200B')}
              </Text>
            </Touchable>
          ))}
        </Line>
      </Section>
    </>
  );
}
