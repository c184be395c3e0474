import { act, render, screen } from '@testing-library/react';
import Animated from 'react-native-reanimated';
import { expect, test, vi } from 'vitest';
import { useControlSize } from './controlSize';

type Size = ReturnType<typeof useControlSize>;

function Control({ onDraw }: { onDraw(size: Size): void }) {
  const size = useControlSize();
  onDraw(size);
  return (
    <Animated.View testID="control" style={size.style}>
      {size.mover}
    </Animated.View>
  );
}

test('a control that is let go before it is drawn again gets its own size back', async () => {
  const drawn: Size[] = [];
  render(<Control onDraw={(size) => drawn.push(size)} />);
  const isScaled = (to: number) =>
    vi.waitFor(() => expect(screen.getByTestId('control').style.transform).toBe(`scale(${to})`));
  act(() => drawn[0]?.resize(0.9));
  await isScaled(0.9);
  act(() => drawn[0]?.resize(1));
  await isScaled(1);
});
