/** A window whose animation frames are held back still paints, this much later. */
const FALLBACK_MS = 60;
const WARM_FRAMES = 3;

interface Repaint {
  request: () => void;
  cancel: () => void;
}

/** Merges any number of requests into one call of `paint`, in the next frame. */
export function mergedRepaint(paint: (now: number) => void): Repaint {
  let pending: { frame: number; timer: ReturnType<typeof setTimeout> } | null = null;

  function cancel(): void {
    if (!pending) return;
    cancelAnimationFrame(pending.frame);
    clearTimeout(pending.timer);
    pending = null;
  }

  function run(now = performance.now()): void {
    cancel();
    paint(now);
  }

  function request(): void {
    pending ??= { frame: requestAnimationFrame(run), timer: setTimeout(run, FALLBACK_MS) };
  }

  return { request, cancel };
}

/** For what can wait: asks for a frame some time after the coming one, which has its own work. */
export function laterRepaint(frames: Repaint) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let waitMs = 0;
  const coming = mergedRepaint(() => {
    timer = setTimeout(frames.request, waitMs);
  });

  function cancel(): void {
    coming.cancel();
    clearTimeout(timer);
  }

  function request(ms: number): void {
    cancel();
    waitMs = ms;
    coming.request();
  }

  return { request, cancel };
}

/**
 * Without a graphics card the browser hands a canvas' pictures on through a few stores, and makes each when it is first
 * needed, at the cost of a whole frame. So a new chart paints a few frames running, and the hand finds them ready.
 */
export function warmUp(repaint: () => void, frames = WARM_FRAMES): void {
  if (frames === 0) return;
  requestAnimationFrame(() => {
    repaint();
    warmUp(repaint, frames - 1);
  });
}
