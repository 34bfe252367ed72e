/** Sizes that change within this time of each other are one drag. */
const RESIZING_MS = 250;

/** Does one task in a frame: the first at once, the others in the next frames. */
function turns(): (task: () => void) => void {
  const waiting = new Set<() => void>();
  let taken = false;
  function takeTurn(): void {
    const [task] = waiting;
    if (taken || !task) return;
    taken = true;
    requestAnimationFrame(() => {
      taken = false;
      takeTurn();
    });
    waiting.delete(task);
    task();
  }
  return (task) => {
    waiting.add(task);
    takeTurn();
  };
}

const [resizes, repaints] = [turns(), turns()];
let resizedAt = Number.NEGATIVE_INFINITY;

/** A divider between two rows of charts resizes many at once. They take turns, so that it keeps up with the hand. */
export function resizeInTurn(resize: () => void): void {
  resizedAt = performance.now();
  resizes(resize);
}

/** Polls and countdowns reach all charts in the same moment. While a size is being dragged, these take turns too. */
export function repaintInTurn(repaint: () => void): void {
  if (performance.now() - resizedAt < RESIZING_MS) repaints(repaint);
  else repaint();
}
