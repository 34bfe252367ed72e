/** Holds what a shown part of the window offers to others, for as long as it is shown. */
export function slot<Handle>() {
  let held: Handle | undefined;
  return {
    get: () => held,
    /** Answers how to take it back; one that was registered since stays. */
    register(handle: Handle): () => void {
      held = handle;
      return () => {
        if (held === handle) held = undefined;
      };
    },
  };
}
