/** For tests: an empty storage in place of the browser's. Answers its texts by key, to fill and to look at. */
export function fakeStorage(name: "localStorage" | "sessionStorage" = "localStorage"): Map<string, string> {
  const texts = new Map<string, string>();
  const value = {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => texts.set(key, text),
    removeItem: (key: string) => texts.delete(key),
    key: (index: number) => [...texts.keys()][index] ?? null,
    get length() {
      return texts.size;
    },
  };
  Object.defineProperty(globalThis, name, { value, configurable: true });
  return texts;
}

/** From now on the fake storage takes nothing that is longer than what it holds. */
export function fillStorage(): void {
  const { getItem, setItem } = localStorage;
  localStorage.setItem = (key, text) => {
    if (text.length > (getItem(key)?.length ?? 0)) throw new Error("full");
    setItem(key, text);
  };
}
