/** A window whose animation frames are held back still paints, this much later. */
const FALLBACK_MS = 60;
const LATER_MS = 50;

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

/** For what can wait: asks for a frame a moment after the coming one, which has its own work. */
export function laterRepaint(frames: Repaint): Repaint {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const coming = mergedRepaint(() => {
    timer = setTimeout(frames.request, LATER_MS);
  });

  function cancel(): void {
    coming.cancel();
    clearTimeout(timer);
  }

  function request(): void {
    cancel();
    coming.request();
  }

  return { request, cancel };
}
