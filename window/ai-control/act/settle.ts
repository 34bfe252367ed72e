const FIRST_QUIET_MS = 60;
const QUIET_MS = 50;
const LONGEST_MS = 1500;

/** Until the page has stopped changing; one with running prices may never. */
export function settleDom(): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(quiet);
      clearTimeout(longest);
      changes.disconnect();
      removeEventListener("beforeunload", end);
      resolve();
    };
    let quiet = setTimeout(end, FIRST_QUIET_MS);
    const longest = setTimeout(end, LONGEST_MS);
    const changes = new MutationObserver((records) => {
      // Changes of the AI's own cursor don't count.
      if (records.every(({ target }) => target instanceof Element && target.closest("[data-ai-overlay]"))) return;
      clearTimeout(quiet);
      quiet = setTimeout(end, QUIET_MS);
    });
    // A change of language loads the page anew, and the answer has to be out before that.
    addEventListener("beforeunload", end);
    changes.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
  });
}
