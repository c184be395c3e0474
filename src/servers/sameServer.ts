import { showAlert } from '@/platform/alert';

/** What can't be proven only the user knows. `givesKey`: a press too many must not say yes. */
export const askSameServer = (message: string, { givesKey = false } = {}): Promise<boolean> =>
  new Promise((resolve) => {
    showAlert(
      'Same server?',
      message,
      [
        { text: 'No', style: 'cancel', onPress: () => resolve(false) },
        { text: 'Yes', style: givesKey ? 'destructive' : 'default', onPress: () => resolve(true) },
      ],
      { cancelable: true, onDismiss: () => resolve(false) },
    );
  });
