/*
 * Raises toasts of different length, icon and action from buttons, and can show a toast host over
 * a coloured box that stands for a player. The buttons just call `toast`. The box has a host of
 * its own, so the same buttons can be tried with and without it.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { fallbackArt } from '@/ui/art';
import { Button } from '@/ui/button';
import { toast } from '@/ui/toast';
import { ToastHost } from '@/ui/toastHost';
import { Line, Section } from '../parts';

export function Toasts() {
  // The overlay host is mounted only while this is true; switching it off unmounts the host
  // together with its box.
  const [overMedia, setOverMedia] = useState(false);
  // Nothing is removed or restored: pressing Undo raises a second toast, which shows one toast
  // following from another's action.
  const undo = { label: 'Undo', onPress: () => toast('Put back', { icon: 'checkmark' }) };
  return (
    <>
      <Section title="Toasts">
        <Line>
          <Button variant="tonal" title="Plain" onPress={() => toast('Saved')} />
          <Button
            variant="tonal"
            title="Done"
            onPress={() => toast('Marked as played', { icon: 'checkmark' })}
          />
          <Button
            variant="tonal"
            title="With an action"
            onPress={() => toast('Removed from the playlist', { icon: 'trash', action: undo })}
          />
          <Button
            variant="tonal"
            title="Long"
            onPress={() =>
              toast(
                'The server did not take the change, because somebody else changed the playlist meanwhile.',
                {
                  icon: 'exclamationmark.triangle',
                  action: { label: 'Try again', onPress: () => {} },
                },
              )
            }
          />
        </Line>
      </Section>
      <Section title="Over media">
        <Button
          variant="tonal"
          title={overMedia ? 'Without a player' : 'With a player open'}
          onPress={() => setOverMedia(!overMedia)}
        />
        {overMedia && (
          <View style={{ height: 300, backgroundColor: fallbackArt('sea').glow }}>
            <ToastHost overlay />
          </View>
        )}
      </Section>
    </>
  );
}
