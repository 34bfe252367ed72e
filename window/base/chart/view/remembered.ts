/** Calls `work` only when an argument has changed; else it answers the very same record again. */
export function remembered<Args extends unknown[], Result>(work: (...args: Args) => Result): (...args: Args) => Result {
  let last: { args: Args; result: Result } | undefined;
  return (...args) => {
    if (!last?.args.every((arg, i) => Object.is(arg, args[i]))) last = { args, result: work(...args) };
    return last.result;
  };
}
