import { useState } from 'react';
import { Button } from '@/ui/button';
import { Line, Section } from '../parts';

const VARIANTS = ['primary', 'tonal', 'tonalAccent', 'small', 'smallTonal', 'text'] as const;

export function Buttons() {
  const [presses, setPresses] = useState(0);
  const press = () => setPresses((count) => count + 1);
  return (
    <>
      {VARIANTS.map((variant) => (
        <Section key={variant} title={`Button, ${variant}`}>
          <Line>
            <Button variant={variant} title="Play" icon="play.fill" onPress={press} />
            <Button variant={variant} title={`Pressed ${presses}`} onPress={press} />
            <Button variant={variant} title="Disabled" disabled onPress={press} />
            <Button variant={variant} title="Loading" loading onPress={press} />
          </Line>
        </Section>
      ))}
    </>
  );
}
