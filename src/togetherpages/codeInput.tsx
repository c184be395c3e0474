import { useState } from 'react';
import { Text, View } from 'react-native';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { nearby } from '@/together/controllers';
import { Button } from '@/ui/button';
import { TextField } from '@/ui/textField';

/** Takes the code that a host's screen shows, or a link. */
export function CodeInput() {
  const styles = useStyles(makeStyles);
  const [code, setCode] = useState('');
  const [isRefused, setRefused] = useState(false);
  const isEmpty = !code.trim();
  const join = async () => {
    if (!isEmpty) setRefused(!(await nearby().joinWithCode(code)));
  };
  return (
    <View style={styles.field}>
      <View style={styles.line}>
        <View style={styles.grows}>
          <TextField
            label="The host’s code"
            labelShown={false}
            placeholder="Code"
            value={code}
            onChangeText={(text) => {
              setCode(text);
              setRefused(false);
            }}
            onSubmitEditing={join}
            autoCapitalize="characters"
            autoCorrect={false}
            spellCheck={false}
            returnKeyType="go"
            style={styles.code}
          />
        </View>
        <Button title="Join" variant="small" disabled={isEmpty} onPress={join} />
      </View>
      {isRefused && (
        <Text role="alert" style={styles.refused}>
          This code is not correct.
        </Text>
      )}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  field: { gap: spacing.sm },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  grows: { flex: 1 },
  code: { fontFamily: 'monospace', letterSpacing: 2 },
  refused: { ...font(type.footnote), color: c.warning, marginHorizontal: spacing.lg },
}));
