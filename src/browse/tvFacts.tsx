import { StyleSheet, Text, type TextStyle } from 'react-native';
import { withAlpha } from '@/theme/text';
import { dark } from '@/theme/tokens';
import { tvFont, tvm } from '@/theme/tv';

const GAP = '  ·  ';

/** Keeps the direction of each text to itself, so that none reorders its neighbours. */
const isolate = (text: string) => `\u2068${text}\u2069`;

/** The short facts of a title as one text. */
export const factsLine = (facts: readonly string[]): string => facts.map(isolate).join(GAP);

type TvFactsProps = { facts: readonly string[]; rating?: string | null; style: TextStyle };

/** The facts in the modern look, the age rating first. */
export function TvFacts({ facts, rating, style }: TvFactsProps) {
  const rest = facts.filter((fact) => fact !== rating);
  if (!rating && !rest.length) return null;
  return (
    <Text numberOfLines={1} style={[styles.facts, style]}>
      {!!rating && <Text style={styles.rating}>{isolate(rating)}</Text>}
      {rest.map((fact, at) => (
        <Text key={fact}>
          {(!!rating || at > 0) && <Text style={styles.gap}>{GAP}</Text>}
          {isolate(fact)}
        </Text>
      ))}
    </Text>
  );
}

const styles = StyleSheet.create({
  facts: tvFont(tvm.type.meta, { tabular: true }),
  rating: { fontWeight: '700', color: dark.text },
  gap: { color: withAlpha(dark.text, 0.5) },
});
