/** The leans 0 to 4. */
export const LEAN_WORDS = ["Jual kuat", "Jual", "Netral", "Beli", "Beli kuat"] as const;

/** As `data-tone`, it gives an element the colour of a rising or a falling price. */
type Tone = "up" | "down" | "flat";

export const toneOf = (value: number): Tone => (value > 0 ? "up" : value < 0 ? "down" : "flat");
export const leanTone = (lean: number): Tone => toneOf(lean - 2);
