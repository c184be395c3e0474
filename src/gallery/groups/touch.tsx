/*
 * Shows Touchable in its tile, row and icon kinds and once with no kind, so that press, hover,
 * focus and disabled looks can be compared. In each of the three kinds the last of three is
 * disabled, with two enabled neighbours to move between. The last example draws itself from the
 * state that Touchable passes to its child function.
 */
import { Text, View } from 'react-native';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { Line, Section } from '../parts';

/**
 * Does nothing, but the controls still get a handler, as they would in real use.
 */
const press = () => {};

export function Touch() {
  const { c } = useTheme();
  const text = [font(type.body), { color: c.text }];
  // 104 by 156 is the 2:3 shape of a poster. The corner radius here and the `radius` prop of the
  // tile are the same token and should change together, as should those of the icon below.
  const tile = {
    width: scaled(104),
    height: scaled(156),
    backgroundColor: c.surface3,
    borderRadius: radius.md,
  };
  // `as const` keeps 'center' a literal, which the style type requires; as a plain string it would
  // be refused.
  const icon = {
    width: scaled(44),
    height: scaled(44),
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: c.surface2,
  } as const;
  // The tiles and icons use their index as key because the disabled flags repeat, which is fine
  // for lists that never change order. In the last section the states can overlap, and the first
  // match wins: pressed, then focused, then hovered. A control that is both hovered and focused
  // reads 'Focused'.
  return (
    <>
      <Section title="tile">
        <Line>
          {[false, false, true].map((disabled, i) => (
            <Touchable
              key={i}
              kind="tile"
              radius={radius.md}
              disabled={disabled}
              accessibilityLabel={`Tile ${i + 1}`}
              onPress={press}
              style={tile}
            />
          ))}
        </Line>
      </Section>
      <Section title="row">
        <View>
          {['First row', 'Second row', 'Disabled row'].map((label, i) => (
            <Touchable
              key={label}
              kind="row"
              radius={radius.md}
              disabled={i === 2}
              accessibilityRole="button"
              onPress={press}
              style={{ padding: scaled(spacing.md) }}
            >
              <Text style={text}>{label}</Text>
            </Touchable>
          ))}
        </View>
      </Section>
      <Section title="icon">
        <Line>
          {[false, false, true].map((disabled, i) => (
            <Touchable
              key={i}
              kind="icon"
              radius={radius.pill}
              disabled={disabled}
              accessibilityRole="button"
              accessibilityLabel={`Favourite ${i + 1}`}
              onPress={press}
              style={icon}
            >
              <Icon name="heart" size={scaled(22)} color={c.text} />
            </Touchable>
          ))}
        </Line>
      </Section>
      <Section title="plain, drawn by its state">
        <Touchable radius={radius.md} accessibilityRole="button" onPress={press}>
          {({ pressed, hovered, focused }) => (
            <Text style={text}>
              {pressed ? 'Pressed' : focused ? 'Focused' : hovered ? 'Hovered' : 'At rest'}
            </Text>
          )}
        </Touchable>
      </Section>
    </>
  );
}
