const named = (word: string) => navigator.platform.toLowerCase().includes(word);

export const isMac = (): boolean => named("mac");
export const isLinux = (): boolean => named("linux");

/** The keys that lock the window at once. */
export const lockKeys = (): string => (isMac() ? "⌘L" : "Ctrl+L");
