const MAX_KEY = 60;
const KEY_WORDS = 5;

/**
 * The name of a new preference, from its first words. Saving under a taken name would replace that preference, so a
 * number is added to it. The words are cut first, to leave room for the number.
 */
export function preferenceKey(text: string, taken: readonly string[]): string {
  const words = text.toLowerCase().match(/[a-z0-9]+/g) ?? ["preferensi"];
  const whole = words.slice(0, KEY_WORDS).join("-");
  for (let count = 1; ; count++) {
    const number = count === 1 ? "" : `-${count}`;
    const key = whole.slice(0, MAX_KEY - number.length).replace(/-$/, "") + number;
    if (!taken.includes(key)) return key;
  }
}
