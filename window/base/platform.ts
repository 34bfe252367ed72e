const named = (word: string) => navigator.platform.toLowerCase().includes(word);

export const isMac = (): boolean => named("mac");
export const isWindows = (): boolean => named("win32");
export const isLinux = (): boolean => named("linux");

/** The keys that lock the window at once. */
export const lockKeys = (): string => (isMac() ? "⌘L" : "Ctrl+L");
