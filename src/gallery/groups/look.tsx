/*
 * Lays out the theme for the eye: every text style, titles in several scripts and every colour of
 * the current theme. Styles and colours are read from the token objects themselves, so new entries
 * appear on their own. The styles of the modern TV look are added only where that look is on.
 */
import { Text, View } from 'react-native';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Touchable } from '@/ui/touchable';
import { Line, Section } from '../parts';

/**
 * One title too long for a phone's line, then Arabic, Hebrew and Japanese. Each title is also its
 * React key, so they must differ.
 */
const TITLES = [
  'A quiet film with a rather long title that doesn’t fit on one line of a phone',
  'مدينة الأحلام',
  'עיר החלומות',
  '東京の夜',
];

export function Look() {
  const { c } = useTheme();
  // Shared by all type samples; the captions under the colours use the fainter text2 instead.
  const color = { color: c.text };
  // In the titles, scriptStyle comes last in the style array, so whatever it sets wins over the
  // plain title2 font. Each swatch has a border in the separator colour, without which a colour
  // equal to the page's background would vanish.
  return (
    <>
      <Section title="Type">
        {Object.entries(type).map(([name, token]) => (
          <Touchable key={name} kind="row">
            <Text numberOfLines={1} style={[font(token), color]}>
              {name} – evenings in front of the screen
            </Text>
          </Touchable>
        ))}
      </Section>
      {isTvModern && (
        <Section title="Type of the modern TV look">
          {Object.entries(tvm.type).map(([name, token]) => (
            <Touchable key={name} kind="row">
              <Text numberOfLines={1} style={[tvFont(token), color]}>
                {name} – evenings in front of the screen
              </Text>
            </Touchable>
          ))}
        </Section>
      )}
      <Section title="Titles in other scripts">
        {TITLES.map((title) => (
          <Text key={title} style={[font(type.title2), color, scriptStyle(title, font(type.title2), true)]}>
            {title}
          </Text>
        ))}
      </Section>
      <Section title="Colours">
        <Line>
          {Object.entries(c).map(([name, value]) => (
            <Touchable key={name} style={{ width: scaled(96), gap: spacing.xs }}>
              <View
                style={{
                  height: scaled(48),
                  borderRadius: radius.md,
                  borderWidth: 1,
                  borderColor: c.separator,
                  backgroundColor: value,
                }}
              />
              <Text numberOfLines={1} style={[font(type.caption1), { color: c.text2 }]}>
                {name}
              </Text>
            </Touchable>
          ))}
        </Line>
      </Section>
    </>
  );
}
