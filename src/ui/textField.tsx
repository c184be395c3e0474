import type { Ref } from 'react';
import { TextInput, type TextInputProps } from 'react-native';

export type TextFieldProps = TextInputProps & { label: string; ref?: Ref<TextInput> };

export function TextField({ label: _label, ...input }: TextFieldProps) {
  return <TextInput {...input} />;
}
