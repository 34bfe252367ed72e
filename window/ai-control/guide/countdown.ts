/** A timer of which only one runs: starting it again forgets the start before. */
export function countdown(atEnd: () => void): { start(ms: number): void; cancel(): void } {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return {
    start(ms) {
      clearTimeout(timer);
      timer = setTimeout(atEnd, ms);
    },
    cancel: () => clearTimeout(timer),
  };
}
