/** Of script; putting the pixels on the screen takes longer still. */
const MS_A_FRAME = 2;

const waiting = new Set<() => void>();
let spent = 0;
let frameAsked = false;

function takeTurns(): void {
  for (const resize of waiting) {
    if (spent >= MS_A_FRAME) break;
    waiting.delete(resize);
    const start = performance.now();
    resize();
    spent += performance.now() - start;
  }
  if (spent === 0 || frameAsked) return;
  frameAsked = true;
  requestAnimationFrame(() => {
    frameAsked = false;
    spent = 0;
    takeTurns();
  });
}

/**
 * A divider between two rows of charts resizes many at once. As many as a frame has time for are painted at once, a
 * chart alone always; the others follow in the next frames, so that the divider keeps up with the hand.
 */
export function resizeInTurn(resize: () => void): void {
  waiting.add(resize);
  takeTurns();
}
