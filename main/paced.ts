/** The first call sends after the pause; those made meanwhile join it. */
export function paced(pauseMs: number, send: () => void): () => void {
  let waiting = false;
  return () => {
    if (waiting) return;
    waiting = true;
    setTimeout(() => {
      waiting = false;
      send();
    }, pauseMs).unref();
  };
}
