import { useEffect, useState } from 'react';
import { ActivityIndicator, ScrollView, Text, View } from 'react-native';
import { cancelPrompt, type ExtensionPrompt, usePrompt } from '@/extensions/flows/prompts';
import type { Option } from '@/extensions/format/calls';
import { messageOf } from '@/extensions/host';
import { WIDE } from '@/signin/formPage';
import { isTV } from '@/theme/flags';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { OptionList } from '@/ui/optionSheet';
import { Sheet } from '@/ui/sheet';
import { TextField } from '@/ui/textField';

/** Shows the question that an extension's action asks, over whatever page is open. */
export function ExtensionPromptHost() {
  const prompt = usePrompt(({ current }) => current);
  return (
    <Sheet
      visible={!!prompt}
      title={prompt?.title ?? ''}
      doneLabel={prompt?.kind === 'choice' ? 'Cancel' : undefined}
      onClose={cancelPrompt}
    >
      {prompt && <Body key={prompt.id} prompt={prompt} />}
    </Sheet>
  );
}

function Body({ prompt }: { prompt: ExtensionPrompt }) {
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.body}>
      {!!prompt.message && (
        // A long one must not push the answers off the screen.
        <ScrollView style={styles.about}>
          <Text style={styles.message}>{prompt.message}</Text>
        </ScrollView>
      )}
      {prompt.kind === 'confirm' && (
        <>
          <Button
            title={prompt.action}
            containerStyle={WIDE}
            onPress={() => prompt.resolve(true)}
            preferredFocus={isTV}
          />
          <Cancel />
        </>
      )}
      {prompt.kind === 'text' && <TextPrompt prompt={prompt} />}
      {prompt.kind === 'choice' && <ChoicePrompt prompt={prompt} />}
    </View>
  );
}

const Cancel = () => <Button title="Cancel" variant="tonal" containerStyle={WIDE} onPress={cancelPrompt} />;

function TextPrompt({ prompt }: { prompt: Extract<ExtensionPrompt, { kind: 'text' }> }) {
  const [text, setText] = useState(prompt.initial ?? '');
  const answer = text.trim();
  const submit = () => {
    if (answer) prompt.resolve(answer);
  };
  return (
    <>
      <TextField
        label={prompt.title}
        labelShown={false}
        placeholder={prompt.placeholder}
        value={text}
        onChangeText={setText}
        autoFocus
        autoCapitalize="none"
        autoCorrect={false}
        secureTextEntry={prompt.secret}
        returnKeyType="done"
        onSubmitEditing={submit}
      />
      <Button title="Continue" containerStyle={WIDE} disabled={!answer} onPress={submit} />
      <Cancel />
    </>
  );
}

type Loaded = { options: Option[] } | { error: string } | null;

function ChoicePrompt({ prompt }: { prompt: Extract<ExtensionPrompt, { kind: 'choice' }> }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const [attempt, setAttempt] = useState(0);
  const [loaded, setLoaded] = useState<Loaded>(null);
  const { load } = prompt;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt loads again
  useEffect(() => {
    let isWanted = true;
    load().then(
      (options) => isWanted && setLoaded({ options }),
      (failure) => isWanted && setLoaded({ error: messageOf(failure, 'The list did not load.') }),
    );
    return () => {
      isWanted = false;
    };
  }, [load, attempt]);

  if (!loaded)
    return (
      <ActivityIndicator size="large" accessibilityLabel="Loading" color={c.text2} style={styles.wait} />
    );
  if ('error' in loaded)
    return (
      <View style={styles.failed}>
        <Text accessibilityRole="alert" style={[styles.message, styles.centred]}>
          {loaded.error}
        </Text>
        <Button
          title="Try again"
          variant="tonal"
          preferredFocus={isTV}
          onPress={() => {
            setLoaded(null);
            setAttempt(attempt + 1);
          }}
        />
      </View>
    );
  return (
    <OptionList
      options={loaded.options}
      selected={prompt.initial === undefined ? [] : [prompt.initial]}
      onSelect={prompt.resolve}
    />
  );
}

const makeStyles = createStyles(({ c }) => ({
  body: {
    gap: isTvModern ? u(24) : isTV ? spacing.lg : spacing.md,
    flexShrink: 1,
    // A button grows with the focus.
    ...(isTV && { paddingHorizontal: isTvModern ? u(24) : spacing.lg, paddingBottom: spacing.sm }),
  },
  about: { flexGrow: 0 },
  message: {
    ...(isTvModern ? tvFont(tvm.type.body) : font(type.subheadline)),
    color: c.text2,
    // In line with the sheet's title.
    marginHorizontal: isTV ? 0 : spacing.lg,
  },
  centred: { textAlign: 'center' },
  wait: { padding: spacing.xxl },
  failed: { alignItems: 'center', gap: spacing.lg, paddingVertical: spacing.lg },
}));
