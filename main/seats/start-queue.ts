/** After a start the program rests so many times as long as the start held it up, within these bounds. */
const REST = { times: 20, leastMs: 100, mostMs: 1500 };

/**
 * Starting a process holds up this one, the longer the busier the computer is. Dozens in a row would keep quotes and
 * orders waiting for seconds, so sessions start one at a time, with a rest after each.
 */
export class StartQueue {
  readonly #waiting: (() => void)[] = [];
  #resting = false;

  /** `start` doesn't throw. */
  add(start: () => void): void {
    this.#waiting.push(start);
    if (!this.#resting) this.#next();
  }

  #next(): void {
    const start = this.#waiting.shift();
    this.#resting = start !== undefined;
    if (!start) return;
    const before = performance.now();
    start();
    const rest = (performance.now() - before) * REST.times;
    setTimeout(() => this.#next(), Math.min(Math.max(rest, REST.leastMs), REST.mostMs)).unref();
  }
}
