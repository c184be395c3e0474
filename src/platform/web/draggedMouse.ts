// A finger that moves on presses nothing. A mouse would still click what it was held down on, also after a swipe.
const FURTHEST_PRESS = 20;
const start = { x: 0, y: 0 };

addEventListener('pointerdown', ({ x, y }) => Object.assign(start, { x, y }), true);
addEventListener(
  'click',
  (event) => {
    const isFromPointer = event.detail > 0;
    const moved = Math.hypot(event.x - start.x, event.y - start.y);
    if (isFromPointer && moved > FURTHEST_PRESS) event.stopImmediatePropagation();
  },
  true,
);
