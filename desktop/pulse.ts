const EVERY = 5000;
const HUNG_AFTER = 8000;

/**
 * Asks again and again whether the page still answers, and tells when that changes. `ask` fails when no answer came
 * within the time limit given to it. Answers the function that ends the watch.
 */
export function watchPulse(ask: (timeLimit: number) => Promise<unknown>, changed: (hung: boolean) => void): () => void {
  let hung = false;
  let timer: NodeJS.Timeout;
  let ended = false;
  const beat = async () => {
    const answers = await ask(HUNG_AFTER).then(
      () => true,
      () => false,
    );
    if (ended) return;
    if (hung === answers) {
      hung = !answers;
      changed(hung);
    }
    next();
  };
  const next = () => {
    timer = setTimeout(beat, EVERY).unref();
  };
  next();
  return () => {
    ended = true;
    clearTimeout(timer);
  };
}
