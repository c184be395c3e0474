import { useState } from 'react';
import { View } from 'react-native';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { TextField } from '@/ui/textField';

type NameRowProps = { initial?: string; button: string; busy: boolean; onSubmit: (name: string) => void };

/** Asks for a playlist's name. */
export function NameRow({ initial = '', button, busy, onSubmit }: NameRowProps) {
  const styles = useStyles(makeStyles);
  const [name, setName] = useState(initial);
  const submit = () => onSubmit(name);
  return (
    <View style={styles.row}>
      <View style={styles.field}>
        <TextField
          label="Playlist name"
          labelShown={false}
          placeholder="Playlist name"
          value={name}
          onChangeText={setName}
          autoFocus
          selectTextOnFocus={!!initial}
          returnKeyType="done"
          // The sheet closes by itself; where the server refuses, a remote goes on from here.
          submitBehavior="submit"
          blurOnSubmit={false}
          onSubmitEditing={submit}
        />
      </View>
      <Button title={button} variant="small" loading={busy} onPress={submit} />
    </View>
  );
}

const makeStyles = createStyles(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: isTvModern ? u(20) : spacing.md,
    padding: isTvModern ? 0 : spacing.md,
  },
  field: { flex: 1 },
}));
