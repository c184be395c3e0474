import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { UnreachableStep } from './acceptSteps';
import type { Invite, InviteLabel } from './inviteLink';

const advice = (...labels: InviteLabel[]) => {
  const addresses = labels.map((label) => ({ url: `https://${label}.example`, label }));
  const invite = { serverName: 'Den', addresses } as Invite;
  const { unmount } = render(<UnreachableStep invite={invite} onRetry={() => {}} onLater={() => {}} />);
  const text = screen.getByText(/tap Try again/).textContent;
  unmount();
  return text;
};

test('whoever can’t reach the server hears of the network that its addresses need', () => {
  expect(advice('home')).toMatch(/^Connect to its home network and tap/);
  expect(advice('tailscale')).toMatch(/^Connect to its Tailscale and tap/);
  expect(advice('home', 'internet')).toMatch(/check your internet connection/);
});
